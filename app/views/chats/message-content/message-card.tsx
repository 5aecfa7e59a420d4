import {
  type HTMLAttributes,
  isValidElement,
  memo,
  type ReactElement,
  type ReactNode,
} from "react";
import Avatar from "@/components/avatar";
import Icon from "@/components/icon";
import Image from "@/components/image";
import { CONTENT_MARK } from "@/core/ui/content-mark";
import { classes } from "@/utils/html-helper";
import { limitName } from "@/utils/string-helper";

type Text = string | ReactElement | null | undefined;

export interface Card {
  readonly url?: string | undefined;
  readonly title?: Text;
  readonly subtitle?: Text;
  readonly image?: Text;
  /** URL or name of an icon. */
  readonly icon?: string | null | undefined;
  /** URL of embedded content, such as a picture. */
  readonly contentUrl?: string | undefined;
  readonly contentType?: string | undefined;
}

export interface MessageCardProps extends HTMLAttributes<HTMLDivElement> {
  card: Card;
  baseClassName?: string;
  header?: ReactNode;
}

function CardMedia({ contentUrl, contentType }: Card) {
  if (!contentUrl) return null;
  if (contentType === "image") {
    return <Image className="card-media" src={contentUrl} alt="" loading="lazy" />;
  }
  if (contentType === "video") {
    // biome-ignore lint/a11y/useMediaCaption: nobody knows what a linked film says
    return <video className="card-media" src={contentUrl} controls preload="metadata" />;
  }
  if (contentType === "audio") {
    // biome-ignore lint/a11y/useMediaCaption: see above
    return <audio className="card-media" src={contentUrl} controls preload="metadata" />;
  }
  return null;
}

const Globe = () => <Icon name="earth" />;

function CardPicture({ image, icon }: Card) {
  if (isValidElement(image)) return image;
  if (typeof image === "string" && image) {
    return <Avatar key={image} className="card-picture" image={image} imageErrorView={<Globe />} />;
  }
  return <Avatar key={icon} className="card-picture" auto={icon} imageErrorView={<Globe />} />;
}

function CardTitle({ title, url }: Card) {
  if (isValidElement(title)) return title;
  if (!title) return null;
  if (title === url && /^(?:https?|krt):/i.test(url)) {
    return (
      <a className="title" href={url}>
        {limitName(url)}
      </a>
    );
  }
  return <div className="title">{typeof title === "string" ? limitName(title) : title}</div>;
}

/** Preview card for a link. */
function MessageCard({
  card,
  className,
  baseClassName = "app-message-card",
  header,
  children,
  ...rest
}: MessageCardProps) {
  const { url, title, subtitle, image, icon } = card;
  const hasPicture = Boolean(image || icon);
  return (
    <div
      {...rest}
      {...CONTENT_MARK}
      data-url={url}
      className={classes(baseClassName, className, { "only-title": !subtitle })}
    >
      <CardMedia {...card} />
      {(header || title || subtitle || hasPicture) && (
        <div className="card-header">
          <div className="content">
            <CardTitle {...card} />
            {isValidElement(subtitle)
              ? subtitle
              : subtitle && <div className="subtitle">{subtitle}</div>}
            {url && title !== url && (
              <a className="link" href={url}>
                {limitName(url.replace(/^https?:\/\//i, ""))}
              </a>
            )}
          </div>
          {hasPicture && <CardPicture {...card} />}
          {header}
        </div>
      )}
      {children}
    </div>
  );
}

export default memo(MessageCard);
