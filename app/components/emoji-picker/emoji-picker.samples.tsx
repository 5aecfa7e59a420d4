import { useState } from "react";
import type { SampleSet } from "@/components/samples";
import { useLang } from "@/core/lang/lang-context";
import EmojiPicker from ".";

const ICONS = { people: "smile", nature: "hamster", symbols: "heart", flags: "flag_cn" };

function Picker() {
  const [lang] = useLang();
  const [picked, setPicked] = useState("");
  const categories = Object.entries(ICONS).map(([name, icon]) => ({
    name,
    icon,
    title: lang.string(`emoji.category.${name}`) ?? name,
  }));
  return (
    <>
      <div style={{ position: "relative", height: 261, maxWidth: 280 }}>
        <EmojiPicker
          categories={categories}
          searchHint={lang.string("common.search")}
          onSelect={({ shortname }) => setPicked(shortname)}
        />
      </div>
      <output>{picked}</output>
    </>
  );
}

export default {
  title: "Emoji picker",
  samples: { picker: { title: "By category, with a search", draw: () => <Picker /> } },
} satisfies SampleSet;
