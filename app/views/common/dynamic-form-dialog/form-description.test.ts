import { expect, test } from "vitest";
import { validateFormProps } from "./form-description";

const field = { name: "day", type: "date" };

test.each<[string, unknown]>([
  ["null", null],
  ["a list", [field]],
  ["without a title", { inputs: [field] }],
  ["without fields", { title: "Day off", inputs: [] }],
  ["a field without a type", { title: "Day off", inputs: [field, { name: "reason" }] }],
  ["too many fields", { title: "x", inputs: Array(50_000).fill(field) }],
])("an invalid form: %s", (_, description) => {
  expect(validateFormProps(JSON.stringify(description))).toBeNull();
});

test("a form only keeps valid fields", () => {
  expect(validateFormProps("{")).toBeNull();
  const inputs = [{ ...field, required: true, label: { type: "b", props: {} } }];
  const described = JSON.stringify({ title: "Day off", inputs, submitLabel: ["Ask"], id: "x" });
  expect(validateFormProps(described)).toEqual({
    title: "Day off",
    inputs: [{ ...field, required: true }],
  });
});
