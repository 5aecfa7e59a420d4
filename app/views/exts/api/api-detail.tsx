import { useAtomValue } from "jotai";
import { memo, type ReactNode, useEffect } from "react";
import HighlightCode from "@/components/highlight-code";
import Icon from "@/components/icon";
import isDarkAtom from "@/views/common/is-dark-atom";
import useLang from "@/views/common/use-lang";
import type { ApiField, ApiItem, ApiSignature, ApiType } from "./api-items";

/** Shows the kind of an entry by an icon of the reference's own stylesheet. */
export const KindIcon = ({ type }: Pick<ApiItem, "type">) => (
  <i className={`icon tsd-kind-icon tsd-kind-${type}`} aria-hidden />
);

export function NoPermissionIcon() {
  const [lang] = useLang();
  const hint = lang.string("ext.api.noPermission");
  return <Icon name="mdi-information-outline" size={16} title={hint} aria-label={hint} />;
}

/** Texts of the reference contain names between backticks. */
export const ApiText = ({ text }: { text: string | undefined }) =>
  text?.split("`").map((part, index) => (index % 2 === 0 ? part : <code key={index}>{part}</code>));

const shownType = ({ value, members }: ApiType): string => (members ? "Object" : value);

/** Returns a field and the members of its type, with the names "options" and "options.type". */
const withMembers = (field: ApiField): readonly ApiField[] => [
  field,
  ...(field.type.members ?? []).map((member) => ({
    ...member,
    name: `${field.name}.${member.name}`,
  })),
];

const define = ({ type, name }: ApiItem, signature: ApiSignature | undefined): string => {
  if (!signature) return `${type} ${name}`;
  const params = signature.params.map((param) => `${param.name}: ${shownType(param.type)}`);
  return `${type} ${name}(${params.join(", ")}): ${shownType(signature.return.type)}`;
};

function Code({ code, lang }: { code: string; lang: string }) {
  return <HighlightCode code={code} lang={lang} isDark={useAtomValue(isDarkAtom)} />;
}

interface TableProps {
  /** Last parts of the headings' language keys. */
  columns: readonly string[];
  rows: readonly (readonly ReactNode[])[];
  about: "params" | "returns";
}

function ApiTable({ columns, rows, about }: TableProps) {
  const [lang] = useLang();
  if (rows.length === 0) return null;
  return (
    <>
      <h3>{lang.string(`ext.api.detail.${about}.header`)}</h3>
      <div className="app-api-table">
        <table>
          <thead>
            <tr>
              {columns.map((column) => (
                <th key={column}>{lang.string(`ext.api.detail.${about}.column.${column}`)}</th>
              ))}
            </tr>
          </thead>
          <tbody>
            {rows.map((cells, row) => (
              <tr key={row}>
                {cells.map((cell, column) => (
                  <td key={columns[column]}>{cell}</td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      </div>
    </>
  );
}

const rowOfField = (field: ApiField): readonly ReactNode[] => [
  field.name,
  <code key="type">{shownType(field.type)}</code>,
  field.optional ? "√" : "×",
  field.default ?? "-",
  <ApiText key="desc" text={field.desc} />,
];

const rowsOfReturn = ({ return: { type, desc } }: ApiSignature): readonly ReactNode[][] => [
  [<code key="type">{shownType(type)}</code>, <ApiText key="desc" text={desc} />],
  ...(type.members ?? []).map((member) => [
    <code key="type">{shownType(member.type)}</code>,
    member.name,
  ]),
];

function Definition({ api, signature }: { api: ApiItem; signature?: ApiSignature | undefined }) {
  const [lang] = useLang();
  const fields = signature?.params.flatMap(withMembers) ?? api.properties ?? [];
  return (
    <section>
      <h3>{lang.string("ext.api.detail.definition.header")}</h3>
      <div className="app-api-definition">
        <Code code={define(api, signature)} lang="typescript" />
      </div>
      <ApiTable
        about="params"
        columns={["name", "type", "option", "default", "explain"]}
        rows={fields.map(rowOfField)}
      />
      {signature && (
        <ApiTable about="returns" columns={["type", "explain"]} rows={rowsOfReturn(signature)} />
      )}
    </section>
  );
}

function ExtensionApiDetail({ api }: { api: ApiItem }) {
  const [lang] = useLang();
  const { name, path, type, level, title, desc, example, signatures, hasPermission } = api;
  useEffect(() => {
    console.collapse("Api Detail", "greenBg", name, "greenPale");
    console.log({ desc, level, type, example });
    console.groupEnd();
  }, [name, desc, level, type, example]);
  return (
    <article className="app-api-detail">
      <header>
        <h2>
          <KindIcon type={type} />
          <span>
            <span className="muted">{path}.</span>
            {name}
          </span>
        </h2>
        <div className="app-api-labels">
          <span className="label">L{level}</span>
          <span className="label">{lang.string(`ext.api.type.${type}`, "")}</span>
          {!hasPermission && (
            <small className="muted">
              <NoPermissionIcon /> {lang.string("ext.api.noPermission")}
            </small>
          )}
        </div>
        <p>
          <ApiText text={title} />
        </p>
        {desc && (
          <p className="muted">
            <ApiText text={desc} />
          </p>
        )}
      </header>
      {signatures ? (
        signatures.map((signature) => (
          <Definition key={define(api, signature)} api={api} signature={signature} />
        ))
      ) : (
        <Definition api={api} />
      )}
      {example && (
        <section>
          <h3>{lang.string("ext.api.detail.example.header")}</h3>
          <Code code={example} lang="javascript" />
        </section>
      )}
    </article>
  );
}

export default memo(ExtensionApiDetail);
