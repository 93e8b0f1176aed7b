import json
import pathlib
import unicodedata

import fitz
import pytest
import tavorine
from pdfs import HELVETICA, Builder, run, show, with_text


def form():
    """One field of each kind, with whatever may be indirect made so."""
    pdf = Builder()
    blank = pdf.add_stream("", "/Subtype /Form /BBox [0 0 10 10]")
    widgets = []

    def widget(entries, rect="0 0 10 10"):
        rect = pdf.add(f"[{rect}]")
        widgets.append(pdf.add(f"<< /Type /Annot /Subtype /Widget /F 4 /Rect {rect} {entries} >>"))
        return widgets[-1]

    def states(name):
        return f"/AP << /N << /Off {blank} /{name} {blank} >> >>"

    def group(entries, *kids):
        parent = pdf.next_reference(ahead=2 * len(kids) + 1)
        array = pdf.add(f"[{' '.join(widget(f'/Parent {parent} {k}', r) for k, r in kids)}]")
        return pdf.add(f"<< {entries} /Kids {array} >>")

    options = pdf.add("[[(a) (Apple)] (b) (c)]")
    fields = [
        group("/T (who) /FT /Tx /V (old)", ("/T (name)", "40 170 190 190")),
        widget(f"/T (notes) /FT /Tx /Ff {pdf.add('4096')}", "40 110 190 160"),
        widget("/T (side) /FT /Tx /MK << /R 90 >>", "10 60 30 190"),
        widget(f"/T (fruit) /FT /Ch /Ff 131072 /Opt {options}", "40 80 190 100"),
        widget(f"/T (list) /FT /Ch /Ff 2097152 /Opt {options} /V [(a) (c)]", "40 10 190 70"),
        widget(f"/T (agree) /FT /Btn {states('On')}"),
        group("/T (size) /FT /Btn /Ff 32768", (states("S"), "0 0 9 9"), (states("L"), "9 0 18 9")),
        group("/T (status) /FT /Btn", (states("Single"), "0 0 9 9"), (states("Joint"), "9 0 18 9")),
        pdf.add("<< /T (seal) /FT /Sig >>"),
    ]
    pdf.add_page(entries=f"/Annots [{' '.join(widgets)}]")
    pdf.catalog = f"/AcroForm << /DA (/Helv 12 Tf 0 g) /Fields [{' '.join(fields)}] >>"
    return pdf.build()


def page_of_fields(pdf, entries, form, listed=slice(None)):
    """The file, with a page that shows these fields below each other."""
    fields = [
        pdf.add(f"<< /Subtype /Widget /F 4 /Rect [10 {y} 90 {y + 30}] {entry} >>")
        for y, entry in zip(range(160, -1, -40), entries)
    ]
    pdf.add_page(entries=f"/Annots [{' '.join(fields)}]")
    pdf.catalog = f"/AcroForm << /DA (/Helv 12 Tf 0 g) {form} /Fields [{' '.join(fields[listed])}] >>"
    return pdf.build()


def stored_values(path):
    fields = json.loads(run("qpdf", "--json", "--json-key=acroform", path).encode("latin-1"))
    return {field["fullname"]: field["value"] for field in fields["acroform"]["fields"]}


def test_listing():
    fields = tavorine.Document(form()).get_form_fields()
    assert repr(fields[0]) == 'FormField(name="who.name", type="text", value=Some("old"))'
    assert [(f.name, f.field_type, f.value, f.page) for f in fields[4:]] == [
        ("list", "choice", "a, c", 0),
        ("agree", "button", None, 0),
        ("size", "button", None, 0),
        ("size", "button", None, 0),
        ("status", "button", None, 0),
        ("status", "button", None, 0),
        ("seal", "signature", None, None),
    ]


def test_filled_values_are_stored_and_drawn(out):
    document = tavorine.Document(form())
    values = {"who.name": "Zoë", "notes": "One\nTwo €", "side": "Upwards", "fruit": "a", "list": "b"}
    buttons = {"agree": "off", "size": "L", "status": "Joint"}
    for name, value in (values | buttons).items():
        assert document.set_form_field(name, value)
    document.save(out)

    run("qpdf", "--check", out)
    expected = {name: f"u:{value}" for name, value in values.items()}
    expected |= {"agree": "/On", "size": "/L", "status": "/Joint"}
    assert expected.items() <= stored_values(out).items()
    saved = fitz.open(out)
    lines = [line for block in saved[0].get_text("dict")["blocks"] for line in block["lines"]]
    drawn = {line["spans"][0]["text"]: line["dir"] for line in lines}
    assert drawn == dict.fromkeys(["Zoë", "One", "Two €", "Apple", "b", "c"], (1, 0)) | {"Upwards": (0, -1)}


def test_an_empty_value_clears_what_was_chosen(out):
    pdf = Builder()
    options = "/FT /Ch /Opt [(apple) (pear)] /V (pear)"
    entries = [
        f"/T (box) /Ff 131072 {options}",
        f"/T (list) {options} /I [1]",
        f"/T (several) /Ff 2097152 {options} /I [1]",
        "/T (blank) /Ff 131072 /FT /Ch /Opt [(apple) [(none) ()]] /V (apple)",
    ]
    document = tavorine.Document(page_of_fields(pdf, entries, ""))
    for name in "box", "list", "several", "blank":
        assert document.set_form_field(name, "")
    document.save(out)
    assert stored_values(out) == {"box": "u:", "list": "u:", "several": "u:", "blank": "u:none"}
    with fitz.open(out) as saved:
        assert saved[0].get_text().split() == ["apple", "pear"] * 2
        assert not saved[0].get_drawings()  # such as the mark behind an option


@pytest.mark.parametrize(
    "name",
    [
        "Łukasz Żółć",
        "Ελένη Ψαρρού",
        "Щербак Юлія",
        "Nguyễn Thị Ước",
        "Əli Hawaiʻi GROẞ",
        "Қазақ ᾠδὴ",
        "₺₴₽₹₪ 25",
    ],
)
def test_names_and_amounts_of_many_countries_are_drawn(out, name):
    document = tavorine.Document(form())
    assert document.set_form_field("who.name", name)
    document.save(out)

    run("qpdf", "--check", out)
    assert stored_values(out)["who.name"] == f"u:{name}"
    assert run("pdftotext", out, "-").encode("latin-1").decode().split("\n")[0] == name
    saved = fitz.open(out)
    page = saved[0]
    assert name in page.get_text().splitlines()
    # The letters of each word stand close together, and none is blank.
    pixels = page.get_pixmap(clip=(40, 10, 190, 30), dpi=288, colorspace="gray")
    columns = [min(pixels.samples[x :: pixels.stride]) < 128 for x in range(pixels.width)]
    gaps = "".join(".#"[column] for column in columns).strip(".").split("#")
    assert sum(len(gap) > 8 for gap in gaps) == name.count(" ")


def test_letters_and_their_accents_may_come_apart(out):
    document = tavorine.Document(form())
    name = unicodedata.normalize("NFD", "Zoë Żak")
    assert document.set_form_field("who.name", name)
    document.save(out)
    assert stored_values(out)["who.name"] == f"u:{name}"
    saved = fitz.open(out)
    assert "Zoë Żak" in saved[0].get_text()


def test_a_sign_that_cannot_be_drawn_hides_no_other(out):
    document = tavorine.Document(form())
    assert document.set_form_field("who.name", "5 ①🙂\tleft")
    document.save(out)
    assert b"/NeedAppearances" not in pathlib.Path(out).read_bytes()
    assert stored_values(out)["who.name"] == "u:5 ①🙂\tleft"
    saved = fitz.open(out)
    assert "5 ①🙂 left" in saved[0].get_text()


def test_what_cannot_be_drawn_is_left_to_the_viewer(out):
    document = tavorine.Document(form())
    assert document.set_form_field("who.name", "山田")
    document.save(out)
    assert b"/NeedAppearances true" in pathlib.Path(out).read_bytes()
    assert stored_values(out)["who.name"] == "u:山田"


def test_a_filled_form_leaves_no_viewer_more_to_draw_than_it_must(out):
    """Where the viewer is asked to draw the fields, poppler loses letters, and ticks without this font."""
    pdf = Builder()
    entries = [
        "/T (first) /FT /Tx",
        "/T (last) /FT /Tx /V <FEFF01410075>",
        "/T (town) /FT /Ch /Ff 131072 /Opt [[(w) (Wien)]] /V (w)",
        "/T (send) /FT /Btn /Ff 65536 /MK << /CA (Send) >>",
        "/T (agree) /FT /Btn /MK << /CA (4) >> /AP << /N << /Yes << >> >> >>",
    ]
    document = tavorine.Document(page_of_fields(pdf, entries, "/NeedAppearances true"))
    for value, shown in ("Żak", {"Żak", "Łu", "Wien", "Send", "✔"}), ("山", {"✔"}), ("Żak", {"Żak", "✔"}):
        assert document.set_form_field("first", value) and document.set_form_field("agree", "Yes")
        document.save(out)
        assert shown <= set(run("pdftotext", out, "-").encode("latin-1").decode().split())
        assert (b"/NeedAppearances true" in pathlib.Path(out).read_bytes()) == (value == "山")


def test_a_form_that_asks_for_new_appearances_loses_all_old_ones(out):
    pdf = Builder()
    font = f"/Resources << /Font << /F1 {HELVETICA} >> >>"
    old = pdf.add_stream(show("old", 2, 5), f"/Subtype /Form /BBox [0 0 80 30] {font}")
    fields = "/T (name) /FT /Tx", "/T (cleared) /FT /Tx", "/T (size) /FT /Ch /Opt [(S) (L)]"
    entries = [f"{field} /AP << /N {old} >>" for field in fields]
    document = tavorine.Document(page_of_fields(pdf, entries, "/NeedAppearances true"))
    assert document.set_form_field("name", "new")
    document.save(out)
    assert run("pdftotext", out, "-").split() == ["new", "S", "L"]


def test_a_text_can_be_stored_as_a_stream(write, out):
    pdf = Builder()
    font = f"/Resources << /Font << /F1 {HELVETICA} >> >>"
    look = pdf.add_stream(show("long", 2, 5), f"/Subtype /Form /BBox [0 0 80 30] {font}")
    text = pdf.add_stream("long")
    long, short = pdf.add(f"<< /T (a) /FT /Tx /V {text} >>"), pdf.add("<< /T (b) /FT /Tx /V (old) >>")
    entries = [
        "/T (name) /FT /Tx",
        f"/T (notes) /FT /Tx /V {text} /AP << /N {look} >>",
        f"/Parent {long}",
        f"/Parent {long} /V (short) /AP << /N {look} >>",
        f"/Parent {short} /V {text} /AP << /N {look} >>",
    ]
    form = write(page_of_fields(pdf, entries, "/NeedAppearances true"))
    document = tavorine.Document(form)
    assert {field.name: field.value for field in document.get_form_fields()}["notes"] == "long"
    assert document.set_form_field("name", "new")
    document.save(out)
    assert run("pdftotext", out, "-").split() == ["new", "long", "long", "short", "long"]
    cover = write(with_text(""))
    for paths in [form, cover], [cover, form]:
        tavorine.merge_pdfs(paths, out)
        assert run("pdftotext", out, "-").split() == ["long", "long", "short", "long"]
    assert document.set_form_field("notes", "brief")
    document.save(out)
    assert tavorine.Document(out).get_form_fields()[1].value == "brief"


def test_a_text_that_cannot_be_decoded_stays_in_sight(out):
    pdf = Builder()
    font = f"/Resources << /Font << /F1 {HELVETICA} >> >>"
    look = pdf.add_stream(show("long", 2, 5), f"/Subtype /Form /BBox [0 0 80 30] {font}")
    text = pdf.add_stream("?", "/Filter /Unknown")
    entries = ["/T (name) /FT /Tx", f"/T (notes) /FT /Tx /V {text} /AP << /N {look} >>"]
    document = tavorine.Document(page_of_fields(pdf, entries, "/NeedAppearances true"))
    assert document.set_form_field("name", "new")
    document.save(out)
    assert run("pdftotext", out, "-").split() == ["new", "long"]


@pytest.mark.parametrize("listed", [slice(0), slice(1), slice(2)])
def test_widgets_outside_of_the_form_keep_their_values(write, out, listed):
    """Their viewer drew them too, as long as the form asked for it."""
    pdf = Builder()
    font = f"/Resources << /Font << /F1 {HELVETICA} >> >>"
    old = pdf.add_stream(show("old", 2, 5), f"/Subtype /Form /BBox [0 0 80 30] {font}")
    entries = [
        "/T (name) /FT /Tx /V (first)",
        f"/T (name) /FT /Tx /V (second) /AP << /N {old} >>",  # of a joined form
        f"/T (town) /FT /Tx /V (third) /AP << /N {old} >>",
        f"/T (none) /V (fourth) /AP << /N {old} >>",  # without a type, which MuPDF leaves out
    ]
    form = write(page_of_fields(pdf, entries, "/NeedAppearances true", listed))
    cover = write(with_text(""))
    for paths in [form, cover], [cover, form]:
        tavorine.merge_pdfs(paths, out)
        assert run("pdftotext", out, "-").split() == ["first", "second", "third", "old"]
        assert "".join(page.get_text() for page in fitz.open(out)).split() == ["first", "second", "third"]

    document = tavorine.Document(form)
    if document.set_form_field("name", "new"):
        document.save(out)
        assert run("pdftotext", out, "-").split() == ["new", "second", "third", "old"]


def test_what_another_program_filled_in_is_kept(write, out):
    """Some write into the widgets that a page shows, whatever the form lists in their place."""
    pdf = Builder()
    font = f"/Resources << /Font << /F1 {HELVETICA} >> >>"
    old = pdf.add_stream(show("old", 2, 5), f"/Subtype /Form /BBox [0 0 80 30] {font}")
    listed = [pdf.add(f"<< /T ({name}) /FT /Tx /V (old) >>") for name in ("name", "empty", "other")]
    listed.append(pdf.add(f"<< /T (town) /FT /Tx /V (old) /Kids [{pdf.next_reference(ahead=1)}] >>"))
    values = [f"/Parent {listed[-1]} /V (first)", "/T (name) /FT /Tx /V (second)", "/T (name) /FT /Tx /V (third)"]
    entries = [f"{value} /AP << /N {old} >>" for value in [*values, "/T (empty) /FT /Tx"]]
    page_of_fields(pdf, entries, "")
    pdf.catalog = f"/AcroForm << /NeedAppearances true /Fields [{' '.join(listed)}] >>"
    form, cover = write(pdf.build()), write(with_text(""))

    document = tavorine.Document(form)
    fields = [(field.name, field.value, field.page) for field in document.get_form_fields()]
    assert fields == [("name", "second", 0), ("empty", None, 0), ("other", "old", None), ("town", "first", 0)]
    assert document.set_form_field("other", "new")
    for save in (
        lambda: document.save(out),
        lambda: tavorine.merge_pdfs([form, cover], out),
        lambda: tavorine.merge_pdfs([cover, form], out),
    ):
        save()
        assert run("pdftotext", out, "-").split() == ["first", "second", "third"]


def test_each_copy_of_a_field_has_its_own_value():
    """Tools that copy pages may leave the form with the old widgets."""
    pdf = Builder()

    def widgets(*values):
        return [pdf.add(f"<< /Subtype /Widget /T (total) {value} >>") for value in values]

    listed = widgets("/FT /Tx /V (1)", "/FT /Btn /V /Yes", "/FT /Tx /V (2)", "/FT /Tx /V (3)")
    for value in "/FT /Btn /V /No", "/FT /Tx /V (4)", "/FT /Tx /V (5)":
        pdf.add_page(entries=f"/Annots {widgets(value)}".replace("'", ""))
    pdf.catalog = f"/AcroForm << /Fields [{' '.join(listed)}] >>"
    fields = tavorine.Document(pdf.build()).get_form_fields()
    assert [(field.value, field.page) for field in fields] == [("4", 1), ("No", 0), ("5", 2), ("4", 1)]


def test_a_value_that_we_cannot_draw_does_not_keep_the_next_one_from_it(write, out):
    pdf = Builder()
    font = f"/Resources << /Font << /F1 {HELVETICA} >> >>"
    old = pdf.add_stream(show("old", 2, 5), f"/Subtype /Form /BBox [0 0 80 30] {font}")
    listed = pdf.add("<< /T (name) /FT /Tx /V (old) >>")
    page_of_fields(pdf, [f"/T (name) /FT /Tx /V {value} /AP << /N {old} >>" for value in ("<FEFF05D0>", "(new)")], "")
    pdf.catalog = f"/AcroForm << /NeedAppearances true /Fields [{listed}] >>"
    tavorine.merge_pdfs([write(form()), write(pdf.build())], out)
    assert "new" in run("pdftotext", out, "-").split()


@pytest.mark.parametrize("parent", ["/T (name) /FT /Tx /V (old)", "/T (other) /FT /Tx"])
def test_a_new_value_is_shown_by_a_widget_that_has_a_wrong_parent(out, parent):
    pdf = Builder()
    wrong = pdf.add(f"<< {parent} >>")
    field = pdf.add(f"<< /T (name) /FT /Tx /V (old) /Kids [{pdf.next_reference(ahead=1)}] >>")
    page_of_fields(pdf, [f"/Parent {wrong}"], "")
    pdf.catalog = f"/AcroForm << /NeedAppearances true /Fields [{field}] >>"
    document = tavorine.Document(pdf.build())
    assert document.set_form_field("name", "new")
    document.save(out)
    assert run("pdftotext", out, "-").split() == ["new"]


def test_a_list_box_shows_its_options_and_marks_the_chosen_ones(out):
    document = tavorine.Document(form())
    assert document.set_form_field_multi("list", ["b", "Apple"])
    document.save(out)
    assert stored_values(out)["list"] == ["u:b", "u:a"]
    saved = fitz.open(out)
    words = {word[4]: word for word in saved[0].get_text("words")}
    picture = saved[0].get_pixmap()
    colors = [picture.pixel(150, round((words[w][1] + words[w][3]) / 2)) for w in ("Apple", "b", "c")]
    assert colors[0] == colors[1] != colors[2] == (255, 255, 255)


def test_a_page_shows_the_value_though_the_form_lists_other_widgets(out):
    """As left by tools that copy a page with all that it refers to, and then the form."""
    pdf = Builder()

    def look(colour):
        return pdf.add_stream(f"{colour} rg 0 0 20 20 re f", "/Subtype /Form /BBox [0 0 20 20]")

    def states(name):
        return f"/AP << /N << /Off {look('1 0 0')} /{name} {look('0 1 0')} >> >>"

    def widget(entries, rect):
        return pdf.add(f"<< /Type /Annot /Subtype /Widget /F 4 /Rect [{rect}] {entries} >>")

    def fields():
        group = pdf.next_reference(ahead=6)
        buttons = [widget(f"/Parent {group} {states(name)}", f"{x} 10 {x + 20} 30") for name, x in (("S", 50), ("L", 90))]
        pdf.add(f"<< /T (size) /FT /Btn /Ff 32768 /V /S /Kids [{' '.join(buttons)}] >>")
        name = widget("/T (name) /FT /Tx /V (old)", "10 150 190 170")
        fruit = widget("/T (fruit) /FT /Ch /Ff 131072 /Opt [(apple) (pear)] /V (apple)", "10 100 190 120")
        agree = widget(f"/T (agree) /FT /Btn {states('On')}", "10 10 30 30")
        return [group, name, fruit, agree], [*buttons, name, fruit, agree]

    listed, _ = fields()
    _, shown = fields()
    pdf.add_page(entries=f"/Annots [{' '.join(shown)}]")
    pdf.catalog = f"/AcroForm << /DA (/Helv 12 Tf 0 g) /Fields [{' '.join(listed)}] >>"

    document = tavorine.Document(pdf.build())
    for field, value in {"size": "L", "name": "new", "fruit": "pear", "agree": "On"}.items():
        assert document.set_form_field(field, value)
    document.save(out)
    saved = fitz.open(out)
    assert saved[0].get_text().split() == ["new", "pear"]
    picture = saved[0].get_pixmap()
    red, green = (255, 0, 0), (0, 255, 0)
    assert [picture.pixel(x, 180) for x in (20, 60, 100)] == [green, red, green]


@pytest.mark.parametrize("has_off_state", [False, True])
def test_a_box_that_has_no_ticked_appearance_gets_one(out, has_off_state):
    pdf = Builder()
    off = pdf.add_stream("0 1 0 rg 0 0 10 10 re f", "/Subtype /Form /BBox [0 0 10 10]")
    look = f"/AP << /N << /Off {off} >> >>" if has_off_state else "/MK << /BG [0 1 0] >>"
    box = pdf.add(f"<< /Subtype /Widget /F 4 /FT /Btn /T (agree) {look} /AS /Off /Rect [100 100 140 140] >>")
    pdf.add_page(entries=f"/Annots [{box}]")
    pdf.catalog = f"/AcroForm << /Fields [{box}] >>"

    for value, middle in ("Yes", (0, 0, 0)), ("Off", (0, 255, 0)):
        document = tavorine.Document(pdf.build() if value == "Yes" else out)
        assert document.set_form_field("agree", value)
        document.save(out)
        saved = fitz.open(out)
        picture = saved[0].get_pixmap()
        assert picture.pixel(118, 82) == middle and picture.pixel(102, 62) == (0, 255, 0)


@pytest.mark.parametrize("needs_appearances", ["true", "false"])
def test_ticks_show_in_every_viewer(out, needs_appearances):
    """Poppler draws no state that the widget's /N only refers to, and no viewer a form without /BBox."""
    pdf = Builder()
    font = f"/Resources << /Font << /F1 {HELVETICA} >> >>"
    cross = pdf.add_stream(show("X", 2, 2), f"/Subtype /Form /BBox [0 0 20 20] {font}")
    shapeless = pdf.add_stream(show("X", 2, 2), f"/Subtype /Form {font}")
    shared = pdf.add(f"<< /Yes {cross} >>")
    entries = [
        f"/T (a) /FT /Btn /AP << /N {shared} >>",
        f"/T (b) /FT /Btn /AP << /N << /Yes {shapeless} >> >>",
        f"/T (old) /FT /Btn /V /Yes /AS /Yes /AP << /N {shared} >>",
    ]
    document = tavorine.Document(page_of_fields(pdf, entries, f"/NeedAppearances {needs_appearances}"))
    assert document.set_form_field("a", "Yes") and document.set_form_field("b", "Yes")
    document.save(out)
    # The old tick was only seen where the viewer was asked to draw it.
    expected = ["X", "✔", "X"] if needs_appearances == "true" else ["X", "✔"]
    assert run("pdftotext", out, "-").encode("latin-1").decode().split() == expected


def test_refusals(out):
    document = tavorine.Document(form())
    assert not document.set_form_field("name", "x") and not document.set_multi_select("name", [])
    assert not document.set_form_field("who", "x")  # a group of fields
    with pytest.raises(tavorine.TavorineError, match="^set_form_field 'seal': .* a checkbox value$"):
        document.set_form_field("seal", "x")
    with pytest.raises(tavorine.TavorineError, match="^set_multi_select 'fruit': .* single-select"):
        document.set_form_field_multi("fruit", ["a"])
    document.encrypt(out, "secret")
    with pytest.raises(tavorine.TavorineError, match="already encrypted"):
        document.set_form_field("notes", "x")


@pytest.mark.parametrize(
    "spelling, text",
    [("#C5#81", "Ł"), ("F#E9minin", "Féminin"), ("l#92autre", "l’autre"), ("spouse#90s", "spouse’s")],
)
def test_a_button_is_read_as_it_is_chosen(out, spelling, text):
    """Producers name it in UTF-8, in WinAnsi or in PDFDocEncoding."""
    pdf = Builder()
    buttons = " ".join(pdf.add(f"<< /AP << /N << /Off 1 /{name} 1 >> >> >>") for name in ("A", spelling))
    pdf.add_page()
    pdf.catalog = f"/AcroForm << /Fields [{pdf.add(f'<< /T (who) /FT /Btn /Ff 32768 /Kids [{buttons}] >>')}] >>"
    document = tavorine.Document(pdf.build())
    assert document.set_form_field("who", text)
    document.save(out)
    assert f"/V/{spelling}>>".encode() in pathlib.Path(out).read_bytes()
    assert {field.value for field in tavorine.Document(out).get_form_fields()} == {text}


def test_a_refusal_names_the_values_that_are_taken():
    pdf = Builder()

    def buttons(*names):
        return " ".join(pdf.add(f"<< /AP << /N << /Off 1 /{name} 1 >> >> >>") for name in names)

    cases = [
        (f"/FT /Btn /Ff 32768 /Kids [{buttons('Choice1', 'Choice1', 'F#E9minin', 'N#92a', '#C5#81', 's#90s')}]", '"Choice1", "Féminin", "N’a", "Ł", "s’s"'),
        (f"/FT /Btn /Kids [{buttons('1', '2')}]", '"1", "2"'),
        # What one option shows is the export value of another.
        ("/FT /Ch /Opt [(a) [(b) (Bee)] [(1) (2)] [(2) (3)]]", '"a", "Bee", "1", "3"'),
        (f"/FT /Ch /Ff 2097152 /Opt [{'(x) ' * 23}]", ", ".join(['"x"'] * 20) + " and 3 more"),
    ]
    words = ["दिल्ली", "ที่นี่", "שָׁלוֹם", "قُرْآن", "👩‍🏫", "a\tb"]
    stored = " ".join(f"<FEFF{word.encode('utf-16-be').hex()}>" for word in words)
    cases.append((f"/FT /Ch /Opt [{stored}]", ", ".join(f'"{word}"' for word in words).replace("\t", "\\t")))
    fields = [pdf.add(f"<< /T ({number}) {entries} >>") for number, (entries, _) in enumerate(cases)]
    pdf.add_page()
    pdf.catalog = f"/AcroForm << /Fields [{' '.join(fields)}] >>"
    document = tavorine.Document(pdf.build())
    for name, (_, options) in enumerate(cases):
        with pytest.raises(tavorine.TavorineError, match="'z' is not a valid option") as raised:
            document.set_form_field(str(name), "z")
        assert raised.value.__notes__ == [f"Options: {options}"]
        for option in json.loads(f"[{options.removesuffix(' and 3 more')}]"):
            assert document.set_form_field(str(name), option)


def test_a_document_without_a_form_is_not_touched(out):
    document = tavorine.Document(with_text("Hello"))
    assert document.get_form_fields() == [] and not document.set_form_field("name", "x")
    document.save(out)
    assert pathlib.Path(out).read_bytes() == with_text("Hello")


def test_a_form_without_fields_has_none_to_set():
    pdf = Builder("/AcroForm << >>")
    pdf.add_page()
    assert not tavorine.Document(pdf.build()).set_form_field("name", "x")
