import useDept from "./use-member/use-dept";

export interface MemberDeptNameProps {
  /** Id of the department. */
  id: number | string | null | undefined;
  span?: boolean;
}

export default function MemberDeptName({ id, span = false }: MemberDeptNameProps) {
  const name = useDept(id)?.name ?? "";
  return span ? <span>{name}</span> : <div>{name}</div>;
}
