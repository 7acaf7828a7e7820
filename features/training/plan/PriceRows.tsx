/*
 * Shows the entry, stop and target of a plan with their distances and the reward-to-risk ratio,
 * and lets the user type a new price. PriceRows takes the plan as already worked out in shown and
 * gives each kind its own row, which keeps only whether its editor is open. A typed price goes to
 * dock.plan, and the row changes when a new shown comes down.
 */
import { useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { trimDecimal } from '#features/training/archive/trainingFormat.ts'
import type { TrainingDock } from '#features/training/dock/TrainingDock.ts'
import { MISSING_NUMBER } from '#packages/core/numbers/decimals.ts'
import { centsText, referenceCents } from '#packages/core/training/position.ts'
import type { TrainingRun } from '#packages/core/training/TrainingRun.ts'
import { distanceText, toneOfLine } from './PlanLines.tsx'
import type { ShownPlan } from './PlanOperations.ts'
import { rewardToRisk, type LineKind } from './planRules.ts'
import { TrainingLineEditor } from './TrainingLineEditor.tsx'
import './plan.css'

/**
 * Also the order of the rows on screen.
 */
const KINDS = ['entry', 'stop', 'target'] as const

interface PriceRowsProps {
  dock: TrainingDock
  run: TrainingRun
  shown: ShownPlan
}

/** The plan's prices, each with its distance from the entry. A price that can be changed is a button to type it. */
export function PriceRows({ dock, run, shown }: PriceRowsProps) {
  const { t } = useI18n()
  const ratio = rewardToRisk(shown.prices)
  return (
    <div className="training-prices">
      {KINDS.map((kind) => (
        <PriceRow key={kind} kind={kind} dock={dock} run={run} shown={shown} />
      ))}
      <span>{t('miscUi.training.panel.rewardLabel')}</span>
      <span />
      <strong>{ratio === null ? MISSING_NUMBER : `1:${trimDecimal(ratio)}`}</strong>
    </div>
  )
}

function PriceRow({ kind, dock, run, shown }: PriceRowsProps & { kind: LineKind }) {
  const { t } = useI18n()
  const buttonRef = useRef<HTMLButtonElement>(null)
  const [isEditing, setEditing] = useState(false)
  const { prices, entryMode, entryIsCost, editable } = shown
  const { priceScale } = run.source
  // Null while no price is chosen. The row then shows MISSING_NUMBER, and the editor starts from
  // referenceCents(run).
  const cents = prices[kind]
  const name = t(`miscUi.training.kind.${kind}`)
  // Once the entry has filled, entryIsCost is set and the row shows the cost instead of the words
  // for the next open.
  const isNextOpen = kind === 'entry' && entryMode === 'next_open' && !entryIsCost
  const text = isNextOpen
    ? t('miscUi.training.dock.entryModeNextOpen')
    : cents === null
      ? MISSING_NUMBER
      : centsText(cents, priceScale)
  // What fills at the next open is not known yet, so neither are the distances from it.
  const hasDistance = kind !== 'entry' && cents !== null && (entryMode === 'price' || entryIsCost)
  // A fragment makes the name, price and distance direct children of the training-prices element.
  // The ratio at the end keeps to the same three cells with an empty span.
  return (
    <>
      <span>{name}</span>
      {editable[kind] && !isNextOpen ? (
        <Button
          ref={buttonRef}
          size="sm"
          variant="ghost"
          aria-label={`${name} ${text}`}
          aria-haspopup="dialog"
          onClick={() => setEditing(true)}
        >
          {text}
        </Button>
      ) : (
        <strong>{text}</strong>
      )}
      <span data-tone={toneOfLine(kind)}>{hasDistance && distanceText(cents, prices.entry)}</span>
      {isEditing && (
        <TrainingLineEditor
          playback={dock.playback}
          anchorRef={buttonRef}
          title={t('miscUi.training.dock.lineEdit.title', { name })}
          tone={toneOfLine(kind)}
          cents={cents ?? referenceCents(run)}
          scale={priceScale}
          refCents={kind === 'entry' ? null : prices.entry}
          bounds={dock.plan.lineBounds(kind)}
          onCommit={(typed) => {
            // Goes the same way as a dragged line: the price is clamped to the line's bounds, and
            // for a plan in force it becomes an order that amends it. The editor closes at once,
            // without waiting for that order.
            dock.plan.setPrice(kind, typed)
            setEditing(false)
          }}
          onCancel={() => setEditing(false)}
        />
      )}
    </>
  )
}
