/**
 * Kit page: shows every component in every state, without a server. The URL selects the view
 * (`#/button/states?theme=dark&lang=en&long&still`), so that tests can open it directly.
 */
/// <reference types="vite/client" />
import { StrictMode, useEffect, useMemo, useState, useSyncExternalStore } from "react";
import { createRoot } from "react-dom/client";
import Checkbox from "@/components/checkbox";
import { loadEmoji } from "@/components/emoji";
import ErrorBoundary from "@/components/error-boundary";
import { LongNamesContext, type SampleSet } from "@/components/samples";
import SelectBox from "@/components/select-box";
import config from "@/config";
import lang, { getAllLangList, initLang, loadLanguage } from "@/core/lang";
import { LangContext } from "@/core/lang/lang-context";
import "@/style/index.css";
import "./kit.css";

const files = import.meta.glob<{ default: SampleSet }>("/app/components/**/*.samples.tsx", {
  eager: true,
});
const sets = new Map(
  Object.entries(files)
    .map(([path, file]) => [path.replace(/^.*\/|\.samples\.tsx$/g, ""), file.default] as const)
    .sort(([, a], [, b]) => a.title.localeCompare(b.title)),
);

interface View {
  readonly control: string;
  readonly sample: string;
  readonly theme: string;
  readonly lang: string;
  readonly hasLongNames: boolean;
  readonly isStill: boolean;
}

function readView(hash: string): View {
  const [path = "", query = ""] = hash.replace(/^#\/?/, "").split("?");
  const [control = "", sample = ""] = path.split("/");
  const switches = new URLSearchParams(query);
  return {
    control,
    sample,
    theme: switches.get("theme") ?? "light",
    lang: switches.get("lang") ?? "zh-cn",
    hasLongNames: switches.has("long"),
    isStill: switches.has("still"),
  };
}

function addressOf({ control, sample, theme, lang, hasLongNames, isStill }: View): string {
  const switches = [
    theme !== "light" && `theme=${theme}`,
    lang !== "zh-cn" && `lang=${lang}`,
    hasLongNames && "long",
    isStill && "still",
  ].filter(Boolean);
  const path = [control, sample].filter(Boolean).join("/");
  return `#/${path}${switches.length > 0 ? `?${switches.join("&")}` : ""}`;
}

const go = (view: View): void => {
  location.hash = addressOf(view);
};

function subscribeToAddress(listener: () => void): () => void {
  window.addEventListener("hashchange", listener);
  return () => window.removeEventListener("hashchange", listener);
}

/** Applies the theme, language and animation settings to the page. Returns the loaded language. */
function usePageSettings({ theme, lang, isStill }: View): string {
  const [loadedLang, setLoadedLang] = useState("");
  useEffect(() => {
    document.body.classList.toggle("os-dark-mode", theme === "dark");
    document.body.classList.toggle("no-animation", isStill);
  }, [theme, isStill]);
  useEffect(() => {
    const finish = () => {
      document.documentElement.lang = lang;
      setLoadedLang(lang);
    };
    loadLanguage(lang, false).then(finish, (error: unknown) => {
      console.error("The language could not be loaded.", error);
      finish();
    });
  }, [lang]);
  return loadedLang;
}

function Switches({ view }: { view: View }) {
  return (
    <div className="kit-switches">
      <SelectBox
        name="lang"
        value={view.lang}
        options={getAllLangList().map(({ name, label }) => ({ value: name, label }))}
        selectProps={{ "aria-label": "Language" }}
        onChange={(lang) => go({ ...view, lang })}
      />
      <Checkbox
        label="Dark"
        checked={view.theme === "dark"}
        onChange={(isDark) => go({ ...view, theme: isDark ? "dark" : "light" })}
      />
      <Checkbox
        label="Long names"
        checked={view.hasLongNames}
        onChange={(hasLongNames) => go({ ...view, hasLongNames })}
      />
      <Checkbox
        label="No motion"
        checked={view.isStill}
        onChange={(isStill) => go({ ...view, isStill })}
      />
    </div>
  );
}

function Samples({ name, set, view }: { name: string; set: SampleSet; view: View }) {
  const samples = Object.entries(set.samples).filter(
    ([sample]) => !view.sample || sample === view.sample,
  );
  return (
    <section id={`kit-${name}`}>
      <h2>{set.title}</h2>
      <div className="kit-samples">
        {samples.map(([sample, { title, wide, draw: Draw }]) => (
          <div
            key={sample}
            className={`kit-sample ${wide || view.sample ? "wide" : ""}`}
            data-sample={`${name}/${sample}`}
          >
            <h3>
              <a href={addressOf({ ...view, control: name, sample })}>{title}</a>
            </h3>
            <div>
              <ErrorBoundary>
                <Draw />
              </ErrorBoundary>
            </div>
          </div>
        ))}
      </div>
    </section>
  );
}

function Kit() {
  const view = readView(useSyncExternalStore(subscribeToAddress, () => location.hash));
  const langName = usePageSettings(view);
  const langContext = useMemo(() => ({ lang, langName }), [langName]);
  if (!langName) return null;
  const shown = [...sets].filter(([name]) => !view.control || name === view.control);
  const indexed = [["", "Everything"], ...[...sets].map(([name, { title }]) => [name, title])];
  return (
    <LangContext value={langContext}>
      <LongNamesContext value={view.hasLongNames}>
        <div className="kit">
          <header className="kit-index">
            <h1>Kit</h1>
            <nav>
              {indexed.map(([control = "", title]) => (
                <a
                  key={control}
                  href={addressOf({ ...view, control, sample: "" })}
                  aria-current={control === view.control ? "page" : undefined}
                >
                  {title}
                </a>
              ))}
            </nav>
            <Switches view={view} />
          </header>
          <main className="kit-page" key={`${langName}/${view.control}/${view.sample}`}>
            {shown.map(([name, set]) => (
              <Samples key={name} name={name} set={set} view={view} />
            ))}
          </main>
        </div>
      </LongNamesContext>
    </LangContext>
  );
}

async function start(): Promise<void> {
  // The kit also works in a browser, which has no desktop platform.
  if ("localAPI" in globalThis) {
    const { default: platform } = await import("@/platform");
    platform.init({ config });
  }
  await Promise.all([initLang(), loadEmoji()]);
  document.getElementById("loading")?.remove();
  document.body.classList.remove("no-animation");
  const holder = document.getElementById("app-container") ?? document.createElement("div");
  if (!holder.isConnected) document.body.prepend(holder);
  createRoot(holder).render(
    <StrictMode>
      <Kit />
    </StrictMode>,
  );
}

start();
