import Button from "@/components/button";
import { showToast } from "@/components/messager";
import { getAllLangList, lang, loadLanguage } from "@/core/lang";
import { useLangName } from "@/core/lang/lang-context";
import "./language-switcher.css";

function switchTo(name: string): void {
  loadLanguage(name).catch((error: unknown) => {
    console.warn(`The language ${name} could not be loaded.`, error);
    showToast(lang.error(error), { type: "danger", icon: "alert" });
  });
}

/** List of languages. Clicking one changes the language immediately. */
export default function LanguageSwitcher() {
  const current = useLangName() ?? "";
  return (
    <div className="app-language-switcher">
      <h3>{lang.string("common.selectLanguage")}</h3>
      {getAllLangList().map(({ name, label, labels }) => (
        <Button
          key={name}
          lang={name}
          className={name === current ? "primary" : "x-outline"}
          aria-pressed={name === current}
          onClick={() => switchTo(name)}
        >
          <strong>{label}</strong>
          {labels?.[current] && <small lang={current}>({labels[current]})</small>}
        </Button>
      ))}
    </div>
  );
}
