/** Components that extensions can use, in the order in which the runtime lists them. */
import AppAvatar from "./app-avatar";
import Avatar from "./avatar";
import Button from "./button";
import Checkbox from "./checkbox";
import ContextMenu from "./context-menu";
import Display, { ClickOutsideWrapper, DisplayContainer, DisplayLayer } from "./display";
import HotkeyInputControl from "./hotkey-input-control";
import Icon from "./icon";
import ImageViewer from "./image-viewer";
import InputControl from "./input-control";
import Messager from "./messager";
import Modal from "./modal";
import Pager from "./pager";
import Popover from "./popover";
import SearchControl from "./search-control";
import SelectBox from "./select-box";
import Spinner from "./spinner";
import TabPane from "./tab-pane";
import { Tabs } from "./tabs";

const uiComponents = {
  AppAvatar,
  Display,
  Modal,
  Pager,
  Avatar,
  HotkeyInputControl,
  Popover,
  Button,
  Icon,
  SearchControl,
  Checkbox,
  SelectBox,
  ClickOutsideWrapper,
  ImageViewer,
  Spinner,
  ContextMenu,
  TabPane,
  DisplayContainer,
  InputControl,
  Tabs,
  DisplayLayer,
  Messager,
};
export default uiComponents;
