/** What the kit page shows of a control stands beside it, in `<control>.samples.tsx`. */
import { createContext, type ReactNode, useContext } from "react";

export interface Sample {
  /** What there is to see, in a few words. */
  readonly title: string;
  readonly draw: () => ReactNode;
  /** Takes the whole width; others stand side by side. */
  readonly wide?: boolean;
}

/** The samples of one control; their names are part of the page's address and don't change. */
export interface SampleSet {
  readonly title: string;
  readonly samples: Readonly<Record<string, Sample>>;
}

export const LongNamesContext = createContext(false);

const PEOPLE = ["许若彤", "周明", "Oluwaseun Adeyemi", "白露", "Nguyễn Thị Phương Thảo", "王小明"];
const LONG_PEOPLE = [
  "欧阳若彤（华东区售前解决方案中心）",
  "周明 Alexander-Maximilian von Hohenberg",
  "Oluwaseun Adeyemi-Williams, Field Engineering and Customer Success",
  "白露・ブラックウッド・インターナショナル担当",
  "Nguyễn Thị Phương Thảo, Phòng Chăm sóc Khách hàng",
  "王小明的超长昵称测试一二三四五六七八九十",
];

/** Names to draw with: short ones, or such that have to be cut. */
export const useNames = (): readonly string[] =>
  useContext(LongNamesContext) ? LONG_PEOPLE : PEOPLE;

/** Somebody's avatar as it stands in small rows. */
export const avatarOf = (name: string) => ({
  className: "user-avatar -rounded-full",
  label: name.slice(0, 1),
  skin: name,
  size: 24,
});
