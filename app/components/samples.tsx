/** Samples for the kit page. Each component has its own in `<component>.samples.tsx`. */
import { createContext, type ReactNode, useContext } from "react";

export interface Sample {
  /** Short description. */
  readonly title: string;
  readonly draw: () => ReactNode;
  /** Uses the full width instead of standing next to other samples. */
  readonly wide?: boolean;
}

/** The samples of a component. Their names are used in the page's address, so don't rename them. */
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

/** Returns short names, or long ones that must be shortened. */
export const useNames = (): readonly string[] =>
  useContext(LongNamesContext) ? LONG_PEOPLE : PEOPLE;

/** Returns an avatar for small rows. */
export const avatarOf = (name: string) => ({
  className: "user-avatar -rounded-full",
  label: name.slice(0, 1),
  skin: name,
  size: 24,
});
