import type { ComponentProps, ReactNode } from 'react'
import { classNames } from '#app/kit/classNames.ts'
import { isShown } from '#app/kit/isShown.ts'
import './PanelHeader.css'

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
  titleAs?: 'h1' | 'h2' | 'h3' | 'h4' | 'div' | 'span'
  titleId?: string
  titleClassName?: string
}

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
  return (
    <div className={classNames('ks-panel-header', className)} {...rest}>
      {[leading, title, count, badge, subject, trailing, actions].some(isShown) && (
        <div className="ks-panel-header__bar">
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

function Piece({ className, children }: { className: string; children: ReactNode }) {
  return isShown(children) ? <div className={className}>{children}</div> : null
}
