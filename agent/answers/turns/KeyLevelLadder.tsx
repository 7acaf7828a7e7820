/*
 * Sorts price levels from high to low and places the latest close between those at or above it and
 * those below. The number of decimals is worked out once over all prices shown, so the rows line
 * up, and each row gets its price as finished text. The ladder holds no state: marking, unmarking
 * and locating are callbacks, and the parent reports the outcome through `marked` and `busy`.
 * While `pending`, placeholders replace the rows and the mark controls are hidden.
 */
import { useEffect } from 'react'
import { levelDecimals } from '#agent/answers/answerInstrument.ts'
import { announceToAgent } from '#agent/answers/evidence/ChartAgentAnnouncer.tsx'
import { formatChartPercent } from '#app/i18n/numbers/percent.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import type { KeyLevel } from '#packages/core/agent/Turn.ts'
import { formatFixed } from '#packages/core/numbers/decimals.ts'
import './KeyLevelLadder.css'

export interface KeyLevelLadderProps {
  levels: readonly KeyLevel[]
  /**
   * Without it, there is no row for the close and no row shows a distance.
   */
  latestClose?: number | undefined
  /** Whose prices these are. Without it, they get as many decimals as the most exact one has. */
  instrumentId?: string | undefined
  /**
   * Added to the label of the close's row. Left out, the label stands alone.
   */
  closeDate?: string
  /**
   * Becomes the last part of a text key, so each value needs a text under
   * `chartAgent.answer.pivot`.
   */
  pivotKind?: string
  /** The levels are still awaited. */
  pending?: boolean
  /** Screen readers hear whether a level is a support or a resistance, which sighted readers see by its dot. */
  announceKind?: boolean
  canMark?: boolean
  marked?: boolean
  /**
   * Disables the button for marking and undoing, but leaves it in view.
   */
  busy?: boolean
  onMark?: (() => void) | undefined
  /** Missing where the lines belong to another answer. */
  onUnmark?: (() => void) | undefined
  /**
   * With it, each price is a button. Without it, the price is plain text.
   */
  onLocate?: ((level: KeyLevel) => void) | undefined
}

/** In percent of the width. */
const PLACEHOLDER_WIDTHS = [62, 48, 70, 54]

/** The prices that matter, from the highest down, with the latest close among them. */
export function KeyLevelLadder({
  levels,
  latestClose,
  instrumentId = '',
  closeDate,
  pivotKind = 'current',
  pending = false,
  announceKind = true,
  canMark = false,
  marked = false,
  busy = false,
  onMark,
  onUnmark,
  onLocate,
}: KeyLevelLadderProps) {
  const { t } = useI18n()
  // The header then has three forms: not marked shows the button to mark, marked with `onUnmark`
  // shows the word and an undo button, and marked without it shows the word alone.
  const isMarkable = canMark && !pending
  const showsMarks = isMarkable && marked
  useEffect(() => {
    // Spoken when the marks come into view, which includes a ladder that is mounted already
    // marked. Other renders don't repeat it.
    if (showsMarks) announceToAgent(t('chartAgent.answer.marked'))
  }, [showsMarks, t])

  // Concatenating an empty list adds nothing, so a missing close leaves no undefined among the
  // prices.
  const prices = levels.map(({ price }) => price).concat(latestClose ?? [])
  const decimals = levelDecimals(prices, instrumentId)
  // `toSorted` returns a new array, so the readonly `levels` of the parent keep their order.
  const descending = levels.toSorted((a, b) => b.price - a.price)
  // Since the list is sorted, this is its beginning, and the rest can be cut off by length. With a
  // close of 100 and levels 90, 110 and 100, the rows are 110, 100, the close, then 90: a level
  // equal to the close stands above it.
  const above = latestClose === undefined ? descending : descending.filter(({ price }) => price >= latestClose)
  // The index keeps keys apart when two levels share price and label. The distance is in percent
  // of the close: at a close of 100, a level of 110 gives 10 and one of 90 gives -10.
  const row = (level: KeyLevel, index: number) => (
    <LevelRow
      key={`${level.price}:${level.label}:${index}`}
      level={level}
      priceText={formatFixed(level.price, decimals)}
      distance={latestClose && ((level.price - latestClose) / latestClose) * 100}
      announceKind={announceKind}
      onLocate={onLocate}
    />
  )
  return (
    <section className="key-levels" aria-busy={pending}>
      <header className="key-levels__head">
        <h4>{t('chartAgent.answer.keyLevels')}</h4>
        {isMarkable && (
          <Tooltip content={t('chartAgent.answer.markDisclaimer')}>
            <span className="key-levels__mark">
              {marked && <span className="key-levels__marked">{t('chartAgent.answer.marked')}</span>}
              {(!marked || onUnmark) && (
                <button
                  type="button"
                  disabled={busy}
                  data-guide-target={marked ? undefined : 'mark-levels-btn'}
                  aria-label={marked ? t('chartAgent.answer.undoMark') : undefined}
                  onClick={marked ? onUnmark : onMark}
                >
                  {t(marked ? 'chartAgent.common.undo' : 'chartAgent.answer.markOnChart')}
                </button>
              )}
            </span>
          </Tooltip>
        )}
      </header>
      {pending ? (
        <div aria-hidden>
          {PLACEHOLDER_WIDTHS.map((width) => (
            <div key={width} className="key-levels__placeholder" style={{ width: `${width}%` }} />
          ))}
        </div>
      ) : (
        <ul className="key-levels__rows">
          {above.map(row)}
          {latestClose !== undefined && (
            <li className="key-levels__close">
              <span />
              <span className="key-levels__price">{formatFixed(latestClose, decimals)}</span>
              <span className="key-levels__label">
                {[t(`chartAgent.answer.pivot.${pivotKind}`), closeDate].filter(Boolean).join(' · ')}
              </span>
              <span />
            </li>
          )}
          {descending.slice(above.length).map(row)}
        </ul>
      )}
    </section>
  )
}

interface LevelRowProps extends Pick<KeyLevelLadderProps, 'announceKind' | 'onLocate'> {
  level: KeyLevel
  priceText: string
  distance: number | undefined
}

function LevelRow({ level, priceText, distance, announceKind, onLocate }: LevelRowProps) {
  const { t } = useI18n()
  const { kind, label, sourceType } = level
  // Empty for the kind 'other', which has nothing to tell. The word is also left out below if the
  // label already contains it, so that it isn't read twice.
  const kindText = announceKind && kind !== 'other' ? t(`chartAgent.answer.level.${kind}`) : ''
  // A measured price is the usual case, and needs no word.
  const source = sourceType === 'inference' ? t(`chartAgent.answer.levelSource.${sourceType}`) : ''
  return (
    <li data-kind={kind}>
      <span className="key-levels__dot" aria-hidden />
      <span className="key-levels__price">
        {kindText && !label.includes(kindText) && <span className="sr-only">{kindText}</span>}
        {onLocate ? (
          <Tooltip content={t('chartAgent.answer.locateLevel')}>
            <button type="button" onClick={() => onLocate(level)}>
              {priceText}
            </button>
          </Tooltip>
        ) : (
          priceText
        )}
      </span>
      <Tooltip content={label}>
        <span className="key-levels__label">{[label, source].filter(Boolean).join(' · ')}</span>
      </Tooltip>
      <span className="key-levels__distance">{distance !== undefined && formatChartPercent(distance)}</span>
    </li>
  )
}
