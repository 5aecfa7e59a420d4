import { memo } from "react";
import Button from "@/components/button";
import Icon from "@/components/icon";
import config from "@/config";
import { lang } from "@/core/lang";
import type { DiagnosisResult } from "@/core/server/net-diagnostics";
import { formatDate } from "@/utils/date-helper";

const LOOKS: Readonly<Record<DiagnosisResult["type"], { color: string; icon: string }>> = {
  error: { color: "danger", icon: "alert" },
  warning: { color: "warning", icon: "alert-outline" },
  success: { color: "success", icon: "checkbox-marked-circle" },
  info: { color: "gray", icon: "information-outline" },
};

function Suggestions({ code, suggestions }: { code?: string; suggestions: readonly string[] }) {
  const { errorsURL } = config.pkg;
  return (
    <section>
      <h5>
        <Icon name="lightbulb" />
        {lang.string("diagnostics.suggestions")}:
      </h5>
      <ul>
        {suggestions.map((suggestion) => (
          <li key={suggestion}>{suggestion}</li>
        ))}
        {code && errorsURL && (
          <li>
            <a href={`${errorsURL}#${code}`}>{lang.string("diagnostics.moreSuggestions")}</a>
          </li>
        )}
      </ul>
    </section>
  );
}

export interface DiagnosisEntryProps {
  result: DiagnosisResult;
  isExpanded: boolean;
  onToggle: (id: number, isExpanded: boolean) => void;
}

/** Result of a diagnosis, with details and suggestions. */
function DiagnosisEntry({ result, isExpanded, onToggle }: DiagnosisEntryProps) {
  const { id, type, code, message, time, detail, suggestions = [] } = result;
  const { color, icon } = LOOKS[type];
  const hasMore = Boolean(detail) || suggestions.length > 0;
  return (
    <div className={`entry ${color}-pale`}>
      <header>
        <strong className="no">#{id + 1}</strong>
        <time>{formatDate(time, "hh:mm:ss.SSS")}</time>
        <Icon name={icon} />
        <div className="title">
          {code && <strong>[{code}] </strong>}
          {message}
        </div>
        {hasMore && (
          <Button
            className="small"
            icon={isExpanded ? "chevron-up" : "chevron-down"}
            aria-label={lang.string("diagnostics.detail")}
            aria-expanded={isExpanded}
            onClick={() => onToggle(id, !isExpanded)}
          />
        )}
      </header>
      {isExpanded && detail && (
        <section>
          <h5>
            <Icon name="android-messages" />
            {lang.string("diagnostics.detail")}:
          </h5>
          <pre>{detail}</pre>
        </section>
      )}
      {isExpanded && suggestions.length > 0 && (
        <Suggestions suggestions={suggestions} {...(code && { code })} />
      )}
    </div>
  );
}

export default memo(DiagnosisEntry);
