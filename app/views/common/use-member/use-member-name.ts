import useMemberFact from "./use-member-fact";

/** What a colleague is called now; an empty text until they are known. */
const useMemberName = (memberID: number): string =>
  useMemberFact(memberID, ({ displayName }) => displayName);

export default useMemberName;
