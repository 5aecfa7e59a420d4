import { expect, test } from "vitest";
import { freemindObjToMindMapData, freemindXmlToObj, type MapNode } from "./freemind";

const read = (xml: string): MapNode => freemindObjToMindMapData(freemindXmlToObj(xml)).nodeData;
const rich = (text: string, type = "") =>
  `<richcontent ${type}><html><head/><body>\n  <p>\n ${text}\n </p></body></html></richcontent>`;

test("a topic contains the plain or formatted text of its node, but no notes or settings", () => {
  const note = rich("a note", 'TYPE="NOTE"');
  const root = read(`<map version="1.0.1"><attribute_registry SHOW_ATTRIBUTES="hide"/>
    <node ID="r">${rich("Plan")}
      <edge WIDTH="thin"/>
      <node ID="a" TEXT="Text" FOLDED="true">${note}<node TEXT="deep"/></node>
      <node ID="b">${rich("<b>Formatted</b>", 'TYPE="NODE"')}${note}</node>
      <node/><node/>
    </node></map>`);
  const [first, second, third, fourth] = root.children;
  expect(root).toMatchObject({ topic: "Plan", id: "r", root: true });
  expect("expanded" in root).toBe(false);
  expect(first).toMatchObject({ topic: "Text", id: "a", expanded: false });
  expect(first?.children).toMatchObject([{ topic: "deep", children: [], expanded: false }]);
  expect([second?.topic, third?.topic]).toEqual(["Formatted", ""]);
  expect(third?.id).not.toBe(fourth?.id);
});

test("a colour in a formatted text that the browser would read for hours is ignored", () => {
  const color = `${"color-mix(in srgb, ".repeat(40)}x${", red)".repeat(40)}`;
  const text = `<p xmlns="http://www.w3.org/1999/xhtml" style="color: ${color}">Plan</p>`;
  expect(read(`<map><node>${rich(text)}</node></map>`).topic).toBe("Plan");
});

test.each([
  ["an incomplete file", '<map version="1.0.1"><node TEXT="a"'],
  ["a file that ends between two nodes", '<map><node TEXT="a"><node TEXT="b"/>'],
  ["a map without a node", "<map><attribute_registry/></map>"],
  ["a text", "plan"],
])("%s is an invalid map", (_, xml) => {
  expect(() => freemindXmlToObj(xml)).toThrow("Invalid FreeMind XML");
});
