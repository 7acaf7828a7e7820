/*
 * Lays out the head of a panel as a bar of optional parts with a row of tabs below. Each part is
 * tested with `isShown`, so an absent one leaves no empty wrapper behind. The way back comes from
 * a context instead of a prop, so a panel need not know whether it stands on such a page.
 */
import { ArrowLeft } from 'lucide-react'
import { use, type ComponentProps, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { classNames } from '#app/kit/classNames.ts'
import { isShown } from '#app/kit/isShown.ts'
import { PageBackContext } from '#app/platform/phone/pageContexts.ts'
import './PanelHeader.css'

/**
 * The div's own `title` is a plain text attribute, so it is taken out to make room for a node.
 * Other div props reach the outer element.
 */
interface PanelHeaderProps extends Omit<ComponentProps<'div'>, 'title' | 'children'> {
  leading?: ReactNode
  title?: ReactNode
  count?: ReactNode
  badge?: ReactNode
  /** What the panel is about at the moment, such as an instrument. */
  subject?: ReactNode
  trailing?: ReactNode
  actions?: ReactNode
  tabs?: ReactNode
  /**
   * Changes the tag and not the class, so the heading level can follow the page's outline. It is
   * renamed `Title` because JSX reads a lower-case name as an HTML tag.
   */
  titleAs?: 'h1' | 'h2' | 'h3' | 'h4' | 'div' | 'span'
  titleId?: string
  titleClassName?: string
}

/** On a page of the phone that is no tab, it begins with the way back. */
export function PanelHeader({
  leading,
  title,
  count,
  badge,
  subject,
  trailing,
  actions,
  tabs,
  titleAs: Title = 'h2',
  titleId,
  titleClassName,
  className,
  ...rest
}: PanelHeaderProps) {
  // The back button sits inside the bar, so it needs both this function and at least one shown
  // part. Tabs do not count as such a part: a header with tabs alone has no bar and no way back.
  const goBack = use(PageBackContext)
  return (
    <div className={classNames('ks-panel-header', className)} {...rest}>
      {[leading, title, count, badge, subject, trailing, actions].some(isShown) && (
        <div className="ks-panel-header__bar">
          {goBack && <BackButton onClick={goBack} />}
          <Piece className="ks-panel-header__leading">{leading}</Piece>
          <div className="ks-panel-header__heading">
            {isShown(title) && (
              <Title id={titleId} className={classNames('ks-panel-header__title', titleClassName)}>
                {title}
              </Title>
            )}
            <Piece className="ks-panel-header__count">{count}</Piece>
            <Piece className="ks-panel-header__badge">{badge}</Piece>
            <Piece className="ks-panel-header__subject">{subject}</Piece>
            <Piece className="ks-panel-header__trailing">{trailing}</Piece>
          </div>
          <Piece className="ks-panel-header__actions">{actions}</Piece>
        </div>
      )}
      <Piece className="ks-panel-header__tabs">{tabs}</Piece>
    </div>
  )
}

function BackButton({ onClick }: { onClick: () => void }) {
  const { t } = useI18n()
  return (
    <IconButton
      className="ks-panel-header__back"
      icon={<Icon icon={ArrowLeft} size="lg" />}
      aria-label={t('common.back')}
      onClick={onClick}
    />
  )
}

/**
 * Spares the caller a test around each wrapper, which could otherwise take up a gap while empty.
 */
function Piece({ className, children }: { className: string; children: ReactNode }) {
  return isShown(children) ? <div className={className}>{children}</div> : null
}
