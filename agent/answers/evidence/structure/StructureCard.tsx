/*
 * Draws one structure analysis as a section with its strength, timeframes, levels, events, limits
 * and actions. Much of the wording comes from structureAnalysisText.ts, which also builds the
 * plain-text version, so a change there shows in both. The card keeps no state of its own: whether
 * levels are marked or an action is busy comes in as props, and clicks go out through handlers.
 * Without onAlert or onFollowUp the button for it isn't rendered.
 */
import { AlarmClock, CornerDownRight } from 'lucide-react'
import { levelDecimals } from '#agent/answers/answerInstrument.ts'
import { KeyLevelLadder } from '#agent/answers/turns/KeyLevelLadder.tsx'
import { formatPrice } from '#agent/answers/evidence/cards/evidenceNumbers.ts'
import { QualityBadge } from '#agent/answers/evidence/cards/MarketEvidenceFrame.tsx'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useTimeframeLabel } from '#app/i18n/useTimeframeLabel.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { STRENGTH_BANDS, type StructureAnalysisEvidence } from '#packages/core/agent/evidence/structureEvidence.ts'
import type { KeyLevel } from '#packages/core/agent/Turn.ts'
import {
  isVersion2,
  structureAsOfText,
  structureResonanceText,
  structureRowFacts,
  structureRowNotes,
  structureRows,
} from './structureAnalysisText.ts'
import './StructureCard.css'

/**
 * Taken from the evidence type itself, since onAlert hands back a level of the item and not the
 * KeyLevel made for the ladder.
 */
type Level = StructureAnalysisEvidence['levels'][number]

interface StructureCardProps {
  item: StructureAnalysisEvidence
  name: string
  /**
   * Without it the texts fall back to the zone that agentTimeZoneFor gives for the instrument.
   */
  timeZone?: string
  /** So that a citation can lead here. */
  anchorId: string
  /**
   * Disables the alert button and is passed on to the ladder. The follow-up button stays usable.
   */
  busy?: boolean | undefined
  /** Whether the levels are drawn on the chart. */
  marked?: boolean | undefined
  /**
   * Its presence alone tells the ladder that levels can be marked, so leave it undefined where
   * marking isn't possible, rather than passing an empty function.
   */
  onMark?: (() => void) | undefined
  onUnmark?: (() => void) | undefined
  onLocate?: ((level: KeyLevel) => void) | undefined
  /** Sets an alert at a level that would be broken. */
  onAlert?: ((level: Level, label: string) => void) | undefined
  onFollowUp?: () => void
}

/** How an instrument stands: its strength, its timeframes, and the levels around its price. */
export function StructureCard(props: StructureCardProps) {
  const {
    item,
    name,
    timeZone,
    anchorId,
    busy = false,
    marked = false,
    onMark,
    onUnmark,
    onLocate,
    onAlert,
    onFollowUp,
  } = props
  const { t } = useI18n()
  const timeframeLabel = useTimeframeLabel()
  // `events` may be absent, hence the default. `strength` may be missing too, and then a text
  // stands in for the score and the strip is left out. The score is used directly as a percentage
  // for the pointer's place: 72 puts it at 72% of the width.
  const { id, close, strength, levels, events = [], limits, quality } = item
  // Blank limits are dropped first, so that the heading of the limits doesn't appear with nothing
  // after it.
  const told = limits.filter((limit) => limit.trim())
  // The ladder takes levels in the form of an answer's key levels. The joined sources serve as
  // label, and this analysis is named as the evidence of each.
  const ladder = levels.map(({ price, kind, sources }): KeyLevel => ({
    price,
    kind,
    label: sources.join(t('chartAgentStructure.set.join')),
    evidenceIds: [id],
  }))
  // With a close of 100 and levels at 96, 103 and 110 the distances are 4, 3 and 10, so 103 is
  // taken; on a tie the one listed first wins. toSorted leaves the item's order alone and keeps
  // the same objects, which matters because TurnStructureCards looks up the level by identity with
  // indexOf. Without levels this is undefined and no alert is offered.
  const nearest = levels.toSorted((one, other) => Math.abs(one.price - close) - Math.abs(other.price - close))[0]
  // Worked out from the close and the levels together, so the price on the button gets the
  // precision that suits the whole set.
  const decimals = levelDecimals([close, ...levels.map(({ price }) => price)], item.instrumentId)
  // Serves both as the button's text and as the label given to onAlert. It is undefined only when
  // `nearest` is, and then the button isn't rendered, which is why the assertion there holds.
  const alertLabel = nearest && t('chartAgentStructure.actions.alert', { price: formatPrice(nearest.price, decimals) })
  return (
    <section id={anchorId} className="structure" tabIndex={-1} data-evidence-id={id} aria-label={name}>
      <header>
        <h4>
          {name} <QualityBadge quality={quality} />
        </h4>
        <p className="answer-caption">{structureAsOfText(item, t, timeZone)}</p>
      </header>
      <div className="structure__row">
        <h5>{t('chartAgentStructure.strength.label')}</h5>
        {strength ? (
          <span>
            <b>{strength.score}</b> · {t(`chartAgentStructure.band.${strength.band}`)}
          </span>
        ) : (
          <span className="answer-caption">{t('chartAgentStructure.strength.unavailable')}</span>
        )}
      </div>
      {strength && (
        <div className="structure__strength" aria-hidden>
          {STRENGTH_BANDS.map((band) => (
            <span key={band} data-current={band === strength.band || undefined} />
          ))}
          <i style={{ left: `${strength.score}%` }} />
        </div>
      )}
      <h5>{t('chartAgentStructure.timeframe.title')}</h5>
      <ul className="structure__timeframes">
        {structureRows(item).map((row) => {
          // Not each form of row has a status, so its presence is tested first. An unread row
          // shows neither direction nor facts.
          const isUnread = 'status' in row && row.status === 'unread'
          // Only version 2 has a timeframeSet, so the version must be tested before the primary
          // timeframe is read.
          const isPrimary = isVersion2(item) && row.interval === item.timeframeSet.primary
          return (
            <li key={row.interval} data-primary={isPrimary || undefined}>
              <span>{timeframeLabel(row.interval)}</span>
              {isUnread ? (
                <span className="answer-caption">{t('chartAgentStructure.status.unread')}</span>
              ) : (
                <span data-tone={row.direction}>{t(`chartAgentStructure.direction.${row.direction}`)}</span>
              )}
              <span className="answer-caption">
                {!isUnread && [...structureRowFacts(row, t), ...structureRowNotes(item, row, t, timeZone)].join(' · ')}
              </span>
            </li>
          )
        })}
      </ul>
      <p>{structureResonanceText(item, t)}</p>
      {levels.length > 0 ? (
        <KeyLevelLadder
          levels={ladder}
          latestClose={close}
          instrumentId={item.instrumentId}
          canMark={onMark !== undefined}
          {...{ marked, busy, onMark, onUnmark }}
          onLocate={onLocate}
        />
      ) : (
        <p className="answer-caption">{t('chartAgentStructure.ladder.none')}</p>
      )}
      {events.map(({ text }, index) => (
        <p key={index} className="answer-caption">
          {text}
        </p>
      ))}
      {told.length > 0 && (
        <p className="answer-caption">
          {t('chartAgentStructure.limits.title')} {told.join(' · ')}
        </p>
      )}
      {(onFollowUp || (onAlert && nearest)) && (
        <div className="structure__actions">
          {onAlert && nearest && (
            <Button
              variant="ghost"
              size="xs"
              icon={<Icon icon={AlarmClock} size="sm" />}
              disabled={busy}
              onClick={() => onAlert(nearest, alertLabel!)}
            >
              {alertLabel}
            </Button>
          )}
          {onFollowUp && (
            <Button variant="ghost" size="xs" icon={<Icon icon={CornerDownRight} size="sm" />} onClick={onFollowUp}>
              {t('chartAgentStructure.actions.followUp')}
            </Button>
          )}
        </div>
      )}
    </section>
  )
}
