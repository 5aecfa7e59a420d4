/*
 * Lists by hand the people that chats, groups and departments refer to, with only those details
 * that differ from the defaults. `People` reads the list by position: the first line is id 1, and
 * generated people get the ids after the last line. It fills in whatever a line leaves out, such
 * as contact data, and finds people by the account given here. The accounts are thus the link to
 * the prepared chats, while the order decides the ids.
 */
import type { Contact } from "./types";

/** People with a part in the prepared chats. Larger companies get generated people in addition. */
export interface PersonLine {
  /**
   * Must be in lower case, because logins are lowered before they are compared. It is also
   * registered without dots, so `gao.yuan` is found as "gaoyuan" as well, and two accounts that
   * differ only in dots would collide. One that contains an "@" serves as the e-mail address
   * unchanged.
   */
  account: string;
  /**
   * May be empty; mentions in messages then show the account instead.
   */
  name: string;
  /**
   * One of the prepared departments, 1 to 14, since the others are missing in small companies.
   */
  dept: number;
  /**
   * The name in other languages, by language code such as "en" or "zh-tw". Without it the person
   * gets an empty record.
   */
  names?: Record<string, string>;
  /**
   * A key of `ROLES`. Without it the person is a "dev".
   */
  role?: string;
  /**
   * Counts as "f" if it is missing, so "m" and "u" have to be written out.
   */
  gender?: "f" | "m" | "u";
  /**
   * Counts as "offline" if it is missing. It also decides when the person was last seen: any other
   * status means at the start of the plan.
   */
  status?: string;
  /** Replaces generated contact data. */
  contact?: Partial<Contact>;
  /**
   * Becomes "super" in the person's record and "no" if it is missing.
   */
  admin?: true;
  /**
   * Such a person gets the digest kept for directory logins, so the password of the plan doesn't
   * fit.
   */
  ldap?: true;
  /**
   * The person keeps the id and can still be looked up, so old chats and groups can name them. If
   * offline, they were last seen a year before the start instead of within three weeks.
   */
  deleted?: true;
  /** False for people without a profile picture. */
  picture?: boolean;
}

/**
 * Append new people at the end: a line in the middle shifts the ids of everybody after it, and
 * with them the hashed details such as phone numbers. Even an appended line takes the id of the
 * first generated person. Removing an account that a written message uses makes `idOfWritten`
 * throw. Several lines are there for their extremes: a very long name, an empty one, one of a
 * single character, names written from right to left, and `sam`, whose empty contact fields
 * replace the generated ones.
 */
export const PEOPLE: readonly PersonLine[] = [
  { account: "mia", name: "林米娅", names: { en: "Mia Lin" }, dept: 3, role: "dev" },
  { account: "tom", name: "Tom Becker", dept: 3, gender: "m", role: "dev" },
  {
    account: "admin",
    name: "系统管理员",
    dept: 14,
    role: "ops",
    gender: "m",
    admin: true,
    picture: false,
  },
  { account: "lea", name: "Léa Fontaine", dept: 8, role: "design", ldap: true },
  {
    account: "robin",
    name: "Robin (auto-reply)",
    dept: 5,
    role: "qa",
    gender: "m",
    status: "online",
  },
  { account: "xiaohe", name: "小禾 (auto-reply)", dept: 7, role: "pm", status: "online" },
  { account: "yuki", name: "ゆき (auto-reply)", dept: 11, role: "support", status: "online" },
  { account: "wang.jianguo", name: "王建国", dept: 1, gender: "m", role: "top", status: "busy" },
  { account: "chen.siyuan", name: "陈思远", dept: 2, gender: "m", role: "top", status: "online" },
  { account: "zhao.min", name: "赵敏", dept: 3, role: "dev", status: "online" },
  { account: "liu.yifan", name: "刘一帆", dept: 3, gender: "m", role: "dev", status: "meeting" },
  { account: "sun.qian", name: "孙倩", dept: 4, role: "dev", status: "online" },
  { account: "zhou.hao", name: "周浩", dept: 4, gender: "m", role: "dev", status: "away" },
  { account: "huang.ting", name: "黄婷", dept: 5, role: "qa", status: "online" },
  { account: "wu.lei", name: "吴磊", dept: 14, gender: "m", role: "ops", status: "busy" },
  { account: "xu.jing", name: "徐静", dept: 7, role: "pm", status: "online" },
  { account: "ma.wenli", name: "马文丽", dept: 13, role: "hr", status: "online" },
  { account: "gao.yuan", name: "高远", dept: 9, gender: "m", role: "sales" },
  { account: "ouyang.ruoxi", name: "欧阳若曦", dept: 8, role: "design", status: "online" },
  {
    account: "lin.chenghan",
    name: "林承翰",
    names: { "zh-tw": "林承翰", en: "Hank Lin" },
    dept: 9,
    gender: "m",
    role: "sales",
  },
  {
    account: "tanaka",
    name: "田中 健一",
    names: { en: "Kenichi Tanaka" },
    dept: 11,
    gender: "m",
    role: "sales",
    status: "online",
  },
  { account: "sato", name: "佐藤 美咲", dept: 11, role: "support", status: "away" },
  { account: "suzuki", name: "鈴木 翔太", dept: 11, gender: "m", role: "dev" },
  { account: "yamamoto", name: "山本 さくら", dept: 11, role: "pm" },
  { account: "nguyen.lan", name: "Nguyễn Thị Hương Lan", dept: 12, role: "dev", status: "online" },
  {
    account: "tran.minh",
    name: "Trần Quốc Minh",
    dept: 12,
    gender: "m",
    role: "dev",
    status: "online",
  },
  { account: "pham.thao", name: "Phạm Thảo", dept: 12, role: "qa" },
  { account: "le.duc", name: "Lê Đức Anh", dept: 12, gender: "m", role: "ops", status: "busy" },
  {
    account: "amira",
    name: "أميرة الخطيب",
    names: { en: "Amira Al-Khatib" },
    dept: 10,
    role: "sales",
    status: "online",
  },
  { account: "omar", name: "عمر حداد", dept: 10, gender: "m", role: "support" },
  {
    account: "yusuf",
    name: "يوسف منصور (Yusuf)",
    dept: 10,
    gender: "m",
    role: "sales",
    status: "away",
  },
  {
    account: "irina",
    name: "Ирина Соколова",
    names: { en: "Irina Sokolova" },
    dept: 5,
    role: "qa",
    status: "online",
  },
  { account: "dmitri", name: "Дмитрий Волков", dept: 4, gender: "m", role: "dev" },
  { account: "olena", name: "Олена Шевченко", dept: 8, role: "design", status: "online" },
  { account: "emma", name: "Emma Lindqvist", dept: 10, role: "sales", status: "online" },
  { account: "jonas", name: "Jonas Weber", dept: 3, gender: "m", role: "dev", status: "busy" },
  {
    account: "sofia",
    name: "Sofía Hernández Gutiérrez",
    dept: 10,
    role: "support",
    status: "online",
  },
  { account: "lucas", name: "Lucas Moreau", dept: 4, gender: "m", role: "dev" },
  { account: "priya", name: "Priya Raghunathan", dept: 5, role: "qa", status: "online" },
  { account: "ben", name: "Ben O’Connor", dept: 14, gender: "m", role: "ops", status: "online" },
  { account: "hannah", name: "Hannah Müller-Lüdenscheidt", dept: 7, role: "pm" },
  {
    account: "maximiliane",
    name: "Maximiliane Alexandra von Hohenstein-Wartenberg zu Altenburg",
    dept: 10,
    role: "sales",
    status: "away",
    contact: {
      address: "Königlich-Bayerische-Hofmarschallamtsstraße 128, 4. Obergeschoss, 80331 München",
    },
  },
  {
    account: "guliya",
    name: "古丽娜尔·阿不都热合曼·买买提江",
    dept: 13,
    role: "hr",
    status: "online",
  },
  { account: "noname", name: "", dept: 9, gender: "m", role: "sales", picture: false },
  { account: "old.xie", name: "谢老师", dept: 13, gender: "m", role: "hr", deleted: true },
  { account: "he.xin", name: "何欣", dept: 3, role: "dev", status: "online" },
  { account: "luo.cheng", name: "罗成", dept: 3, gender: "m", role: "dev" },
  { account: "song.yu", name: "宋雨", dept: 4, role: "dev", status: "meeting" },
  { account: "tang.wei", name: "唐伟", dept: 4, gender: "m", role: "dev", status: "online" },
  { account: "feng.xue", name: "冯雪", dept: 5, role: "qa" },
  { account: "deng.chao", name: "邓超然", dept: 14, gender: "m", role: "ops" },
  { account: "cao.ying", name: "曹颖", dept: 7, role: "pm", status: "away" },
  { account: "peng.fei", name: "彭飞", dept: 9, gender: "m", role: "sales", status: "online" },
  { account: "lu.xiaoxiao", name: "吕晓晓", dept: 8, role: "design", status: "online" },
  { account: "shen.mo", name: "沈默", dept: 2, gender: "m", role: "dev", picture: false },
  { account: "anna", name: "Anna Kowalska", dept: 10, role: "support", status: "online" },
  { account: "mateo", name: "Mateo Rossi", dept: 8, gender: "m", role: "design" },
  { account: "grace", name: "Grace Okafor", dept: 1, role: "top", status: "busy" },
  { account: "li", name: "李", dept: 13, role: "hr", picture: false },
  // Some companies use e-mail addresses as accounts, and these may contain a "+".
  { account: "a+b@firm.com", name: "Aurélie Blanc", dept: 10, role: "sales", picture: false },
  { account: "noor", name: "Noor", dept: 12, role: "dev", status: "online" },
  {
    account: "sam",
    name: "Sam Rivera",
    dept: 6,
    gender: "u",
    role: "pm",
    picture: false,
    contact: { email: "", phone: "", mobile: "", weixin: "", qq: "" },
  },
  {
    account: "ann.lee",
    name: "Ann Lee",
    dept: 10,
    role: "sales",
    status: "online",
    contact: { email: "ann.lee@example.com", phone: "+44 20 7946 0958", mobile: "+447700900123" },
  },
];
