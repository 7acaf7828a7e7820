/*
 * Lists the names in a question that need a choice, each with a hint and a button for each
 * candidate. The hint comes from `hintOf`, and the closing note reuses that function, so it shows
 * as soon as one item is not plainly ambiguous. A pick hands `onPick` a whole translated question
 * with the name and symbol, not an instrument id.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import type { TargetClarification } from '#packages/core/agent/Turn.ts'

interface TargetClarificationsProps {
  items: readonly TargetClarification[]
  disabled: boolean
  onPick: (question: string) => void
}

/** Names in the question that fit no instrument, or several to choose from. */
export function TargetClarifications({ items, disabled, onPick }: TargetClarificationsProps) {
  const { t } = useI18n()
  if (items.length === 0) return null
  return (
    <div role="group" className="clarifications" aria-label={t('chartAgent.clarify.aria')}>
      {items.map(({ query, state, candidates }) => (
        <div key={query}>
          <p className="turn__note">{t(`chartAgent.clarify.${hintOf(state, candidates.length)}`, { query })}</p>
          {candidates.map(({ instrumentId, name, symbol }) => (
            <Tooltip key={instrumentId} content={t('chartAgent.clarify.pickTitle')}>
              <Button
                size="sm"
                disabled={disabled}
                onClick={disabled ? undefined : () => onPick(t('chartAgent.clarify.question', { name, symbol }))}
              >
                {name === symbol ? name : `${name} ${symbol}`}
              </Button>
            </Tooltip>
          ))}
        </div>
      ))}
      {items.some(({ state, candidates }) => hintOf(state, candidates.length) !== 'ambiguous') && (
        <p className="turn__note">{t('chartUi.quickSearch.invented')}</p>
      )}
    </div>
  )
}

/**
 * The count is tested before the state, so an item marked 'ambiguous' with 0 candidates gives
 * 'notFoundEmpty' and also brings up the closing note. With 2 candidates it stays 'ambiguous'.
 */
function hintOf(state: TargetClarification['state'], count: number): string {
  if (count === 0) return 'notFoundEmpty'
  return state === 'ambiguous' ? 'ambiguous' : 'notFound'
}
