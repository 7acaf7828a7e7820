import { useEffect, useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { CloseIcon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import type { Quote } from '#packages/core/quotes/Quote.ts'
import { describe } from './catalog.ts'
import { ISSUE_MESSAGES, validateAlertPick, type AlertPick } from './conditionForms.ts'
import { AlertPickEditor } from './pickEditors.tsx'
import { typedNumber } from '#packages/core/numbers/parseTypedNumber.ts'

interface AlertPickedListProps {
  picks: readonly AlertPick[]
  quote: Quote | null
  /** Until the user tries to save, a field that is merely empty is no error. */
  showsMissing: boolean
  onPicksChange: (picks: AlertPick[]) => void
}

export function AlertPickedList({ picks, quote, showsMissing, onPicksChange }: AlertPickedListProps) {
  const { t } = useI18n()
  /** The cards whose price the user has changed. One that is merely filled in is always at or past its level. */
  const [pricedUids, setPricedUids] = useState<ReadonlySet<string>>(new Set())
  const listRef = useRef<HTMLOListElement>(null)
  const shownCount = useRef(picks.length)
  useEffect(() => {
    if (picks.length > shownCount.current) listRef.current?.lastElementChild?.scrollIntoView({ block: 'nearest' })
    shownCount.current = picks.length
  }, [picks.length])

  function change(index: number, changed: AlertPick): void {
    const before = picks[index]!
    if (before.type === 'price' && changed.type === 'price' && changed.value !== before.value) {
      setPricedUids(new Set([...pricedUids, changed.uid]))
    }
    onPicksChange(picks.with(index, { ...changed, ...describe(changed, t) }))
  }

  if (picks.length === 0) return <p className="alert-editor__empty">{t('panelExtras.alertCreate.pickedEmpty')}</p>
  return (
    <ol ref={listRef} className="alert-cards">
      {picks.map((pick, index) => {
        const label = t('panelExtras.alertCreate.conditionLabel', { index: index + 1 })
        const issue = validateAlertPick(pick)
        const shownIssue = showsMissing || !issue?.endsWith('_required') ? issue : undefined
        return (
          <li key={pick.uid} className="alert-card">
            <header>
              <h3>{pick.title || label}</h3>
              <IconButton
                size="sm"
                icon={<CloseIcon size="sm" />}
                aria-label={`${t('panelExtras.alertCreate.pickedRemove')} ${label}`}
                onClick={() => onPicksChange(picks.toSpliced(index, 1))}
              />
            </header>
            <div className="alert-editor__fields">
              <AlertPickEditor
                picked={pick}
                prefix={label}
                invalid={shownIssue !== undefined}
                onChange={(changed) => change(index, changed)}
              />
            </div>
            {shownIssue && (
              <ErrorLine ref={scrollIntoView} className="alert-editor__error">
                {t(ISSUE_MESSAGES[shownIssue])}
              </ErrorLine>
            )}
            {!issue && (pick.type !== 'price' || pricedUids.has(pick.uid)) && isAlreadyPast(pick, quote) && (
              <p className="alert-editor__warning">{t('panelExtras.alertCreate.alreadyPast')}</p>
            )}
          </li>
        )
      })}
    </ol>
  )
}

/** The message under the lowest field would otherwise appear below the fold. */
function scrollIntoView(message: HTMLElement | null): void {
  if (message?.parentElement?.contains(document.activeElement)) message.scrollIntoView({ block: 'nearest' })
}

/** Such a rule does not hit at once: the reading has to leave its level and reach it again. */
function isAlreadyPast(pick: AlertPick, quote: Quote | null): boolean {
  if (pick.type === 'change')
    return (quote?.changePercent ?? NaN) * (pick.direction === 'above' ? 1 : -1) >= typedNumber(pick.value)
  if (pick.type !== 'price' || !quote || pick.operator === 'crossing') return false
  return pick.operator === 'crossing_up'
    ? quote.price >= typedNumber(pick.value)
    : quote.price <= typedNumber(pick.value)
}
