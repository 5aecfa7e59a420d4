import useMemberFact from "./use-member-fact";

/** Returns the name of a member. Empty until it is known. */
const useMemberName = (memberID: number): string =>
  useMemberFact(memberID, ({ displayName }) => displayName);

export default useMemberName;
