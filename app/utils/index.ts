/** Helper modules that extensions can use. */
import * as color from "./color";
import * as dateHelper from "./date-helper";
import * as htmlHelper from "./html-helper";
import * as Image from "./image";
import * as markdown from "./markdown";
import * as pinyin from "./pinyin";
import * as Plain from "./plain";
import * as promise from "./promise";
import * as skin from "./skin";
import * as store from "./store";
import * as stringHelper from "./string-helper";
import * as version from "./version";

const utils = {
  color,
  markdown,
  dateHelper,
  store,
  pinyin,
  stringHelper,
  Plain,
  htmlHelper,
  skin,
  promise,
  Image,
  version,
};

export default utils;
