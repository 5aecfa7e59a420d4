const { createElement: draw, useState } = require("react");

const FIRST_ITEMS = [
  { text: "Water the plants", isDone: false },
  { text: "Book a room for Friday", isDone: false },
  { text: "Read the handbook", isDone: true },
];

/** Gives access to the user's settings, which are the same on all devices. */
let extension;

const readItems = () => extension.getUserConfig("items", FIRST_ITEMS);

const showCount = (items) =>
  Vext.call("notification.setAppBadge", items.filter(({ isDone }) => !isDone).length);

function Item({ item, toggle }) {
  const box = draw("input", { type: "checkbox", checked: item.isDone, onChange: toggle });
  return draw("label", { style: { display: "flex", gap: 8, padding: "6px 0" } }, box, item.text);
}

function MainView() {
  const [items, setItems] = useState(readItems);
  const change = (changed) => {
    setItems(changed);
    extension.setUserConfig("items", changed);
    showCount(changed);
  };
  const toggle = (item) =>
    change(items.map((one) => (one === item ? { ...item, isDone: !item.isDone } : one)));
  const add = (event) => {
    event.preventDefault();
    const field = event.currentTarget.elements.text;
    if (field.value) change([...items, { text: field.value, isDone: false }]);
    field.value = "";
  };
  return draw(
    "div",
    { style: { height: "100%", boxSizing: "border-box", padding: 16, overflow: "auto" } },
    items.map((item, place) => draw(Item, { key: place, item, toggle: () => toggle(item) })),
    draw(
      "form",
      { onSubmit: add },
      draw("input", { name: "text", className: "input", "aria-label": "Add", placeholder: "+" }),
    ),
  );
}

module.exports = {
  onAttach(given) {
    extension = given;
  },
  onUserLogin: () => showCount(readItems()),
  MainView,
};
