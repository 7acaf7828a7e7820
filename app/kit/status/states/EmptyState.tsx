/*
 * Renders the view for a place that has nothing to show: a title, with an optional icon,
 * description, action buttons and key hints. Both actions pass through isStateAction before they
 * are drawn, so a caller's `false`, `null` or malformed object leaves its button out, and without
 * a valid one the button row goes too. Hints run through keysOf, which turns both spellings of a
 * combination into a list of keys for KeyHints to draw as key caps.
 */
import { Fragment, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { KeyCap } from '#app/kit/button/KeyCap.tsx'
import { classNames } from '#app/kit/classNames.ts'
import { isStateAction, type StateAction } from './StateAction.ts'
import './states.css'

/** "Ctrl+K", or the keys one by one. */
type KeyCombination = string | readonly string[]

interface EmptyStateProps {
  icon?: ReactNode
  title: ReactNode
  description?: ReactNode
  action?: StateAction | false | null
  secondaryAction?: StateAction | false | null
  /** Key combinations that do the same as the action. */
  hints?: readonly KeyCombination[]
  className?: string
}

export function EmptyState({
  icon,
  title,
  description,
  action,
  secondaryAction,
  hints = [],
  className,
}: EmptyStateProps) {
  return (
    <div className={classNames('ks-empty-state', className)} data-state-view="empty">
      {icon && (
        <div className="ks-empty-state__icon" aria-hidden>
          {icon}
        </div>
      )}
      <h3 className="ks-empty-state__title">{title}</h3>
      {description && <p className="ks-empty-state__desc">{description}</p>}
      {(isStateAction(action) || isStateAction(secondaryAction)) && (
        <div className="ks-empty-state__actions">
          {isStateAction(action) && (
            <Button
              variant="primary"
              className="ks-empty-state__action"
              disabled={action.disabled}
              onClick={() => action.onClick()}
            >
              {action.label}
            </Button>
          )}
          {isStateAction(secondaryAction) && (
            <Button
              className="ks-empty-state__action ks-empty-state__action--secondary"
              disabled={secondaryAction.disabled}
              onClick={() => secondaryAction.onClick()}
            >
              {secondaryAction.label}
            </Button>
          )}
        </div>
      )}
      <KeyHints hints={hints} />
    </div>
  )
}

function KeyHints({ hints }: { hints: readonly KeyCombination[] }) {
  // The hook stands before the early return because React needs the same hooks on each render,
  // also when the hints become empty.
  const { t } = useI18n()
  // Combinations without a key are dropped before the groups are numbered, so the separator stands
  // only between groups that are drawn: `['Ctrl++', [], ['Alt', 'K']]` gives two groups and one
  // "or".
  const groups = hints.map(keysOf).filter((keys) => keys.length > 0)
  if (groups.length === 0) return null
  return (
    <div className="ks-empty-state__hints">
      {groups.map((keys, index) => (
        <Fragment key={index}>
          {index > 0 && <span className="ks-empty-state__hint-sep">{t('miscUi.feedback.or')}</span>}
          <span className="ks-empty-state__hint-group">
            {keys.map((key, position) => (
              <KeyCap key={position}>{key}</KeyCap>
            ))}
          </span>
        </Fragment>
      ))}
    </div>
  )
}

/**
 * Splits a string at each plus except one in last place: `Ctrl++` gives `Ctrl` and `+`. A list is
 * taken as it is, without splitting. Keys that are blank after trimming are dropped in both forms.
 */
function keysOf(combination: KeyCombination): string[] {
  // A plus at the end is the plus key.
  const keys = typeof combination === 'string' ? combination.split(/\+(?!$)/) : combination
  return keys.map((key) => key.trim()).filter(Boolean)
}
