import { type Ref, useImperativeHandle, useState } from "react";
import InputControl from "@/components/input-control";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import { isCategoryNameTaken, listOwnCategories } from "./own-categories";

export interface AddCategoryHandle {
  readonly category: { readonly name: string };
  isNewNameExist(): boolean;
}

export interface AddCategoryProps {
  className?: string;
  ref?: Ref<AddCategoryHandle>;
}

export default function AddCategory({ className, ref }: AddCategoryProps) {
  const [lang] = useLang();
  const [categories] = useState(listOwnCategories);
  const [name, setName] = useState("");
  const isTaken = isCategoryNameTaken(name, categories);
  useImperativeHandle(ref, () => ({ category: { name }, isNewNameExist: () => isTaken }));
  return (
    <InputControl
      autoFocus
      label={false}
      className={classes(className, { "has-error": isTaken })}
      placeholder={lang.string("chats.menu.group.createTip")}
      helpText={isTaken && lang.string("chats.menu.group.existsTip")}
      value={name}
      onChange={setName}
    />
  );
}
