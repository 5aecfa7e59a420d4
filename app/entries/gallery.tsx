import { startChildPage } from "@/views/common/child-page";
import Gallery from "@/views/gallery";

startChildPage(<Gallery />);
