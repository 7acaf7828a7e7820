/*
 * Shows the form for the user's own question: a board where the edition has that feature, and a
 * length from the presets or typed freely. The draft comes from the caller, and the form only
 * works out which length applies and whether it is allowed. A start first saves the choice and
 * then calls back, because dealing reads the saved preferences and is handed nothing.
 */
import { useState, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { FilterChips } from '#app/kit/form/choice/Chips.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { hasEditionFeature } from '#packages/core/markets/edition.ts'
import { MAX_QUESTION_DAYS, MIN_QUESTION_DAYS } from '#packages/core/wire/drills.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import {
  isValidQuestionBars,
  isValidQuestionDays,
  loadTrainingQuestionPrefs,
  MAX_QUESTION_BARS,
  MIN_QUESTION_BARS,
  QUESTION_BARS_PRESETS,
  QUESTION_DAYS_PRESETS,
  saveTrainingQuestionPrefs,
  TRAINING_BOARDS,
} from './trainingSettings.ts'
import { typedNumber } from '#packages/core/numbers/parseTypedNumber.ts'

export const BOARD_LABEL_KEYS = {
  random: 'miscUi.training.settings.boardRandom',
  main: 'miscUi.training.settings.boardMain',
  star: 'miscUi.training.settings.boardStar',
  chinext: 'miscUi.training.settings.boardChinext',
}

/** The service counts a question in days. What the page deals by itself is counted in bars. */
const LENGTHS = {
  days: {
    presets: QUESTION_DAYS_PRESETS,
    isValid: isValidQuestionDays,
    limits: { min: MIN_QUESTION_DAYS, max: MAX_QUESTION_DAYS },
  },
  bars: {
    presets: QUESTION_BARS_PRESETS,
    isValid: isValidQuestionBars,
    limits: { min: MIN_QUESTION_BARS, max: MAX_QUESTION_BARS },
  },
}

/** What is chosen, which whoever shows the form keeps, since the form comes and goes. */
export function useQuestionDraft() {
  // The loader is passed uncalled, so React reads the saved choice once, on mount.
  const [prefs, setPrefs] = useState(loadTrainingQuestionPrefs)
  // Kept as raw text, so half-typed or invalid input stays in the field as it was entered.
  const [typed, setTyped] = useState('')
  return { prefs, setPrefs, typed, setTyped }
}

interface TrainingQuestionSetupProps {
  busy: boolean
  draft: ReturnType<typeof useQuestionDraft>
  /** Runs after the choice has been saved. */
  onStart: () => void
}

/** Which market a question is drawn from, and how long it is. */
export function TrainingQuestionSetup({ busy, draft, onStart }: TrainingQuestionSetupProps) {
  const { t } = useI18n()
  // Signing in or out switches the unit. Each has its own saved length, so neither overwrites the
  // other.
  const unit = useAuthStore((state) => (state.user ? 'days' : 'bars'))
  const { presets, isValid, limits } = LENGTHS[unit]
  const { prefs, setPrefs, typed, setTyped } = draft
  // Typed text outranks the chosen preset: "30" beside a saved 20 gives 30, while blanks alone
  // give 20.
  const length = typed.trim() ? typedNumber(typed) : prefs[unit]
  // Checks the saved length as well as a typed one.
  const isWrong = !isValid(length)
  const text = (name: string, values?: Record<string, number>) => t(`miscUi.training.settings.${name}`, values)

  const start = () => {
    // Must come before the callback, which would otherwise deal by the previous choice. Only the
    // current unit's length is replaced.
    saveTrainingQuestionPrefs({ ...prefs, [unit]: length })
    onStart()
  }
  return (
    <form
      className="training-setup"
      aria-label={text('questionSetup')}
      onSubmit={(event) => {
        // Without this, the browser would submit the form itself and reload the page.
        event.preventDefault()
        if (!isWrong && !busy) start()
      }}
    >
      {hasEditionFeature('a-share-training') && (
        <Choice label={text('board')}>
          <FilterChips
            aria-label={text('board')}
            options={TRAINING_BOARDS.map((value) => ({ value, label: t(BOARD_LABEL_KEYS[value]) }))}
            value={prefs.board}
            onChange={(board) => setPrefs({ ...prefs, board })}
          />
        </Choice>
      )}
      <Choice label={text(unit)}>
        <FilterChips
          aria-label={text(unit)}
          options={presets.map((n) => ({ value: String(n), label: text(`${unit}Value`, { n }) }))}
          value={typed.trim() ? '' : String(prefs[unit])}
          onChange={(chosen) => {
            // Typed text would go on outranking the chip just chosen if it stayed.
            setTyped('')
            setPrefs({ ...prefs, [unit]: Number(chosen) })
          }}
        />
        <Input
          size="sm"
          inputMode="numeric"
          aria-label={text(`${unit}CustomAria`, limits)}
          placeholder={presets.includes(prefs[unit]) ? text('custom') : String(prefs[unit])}
          value={typed}
          error={isWrong && text(`${unit}RangeHint`, limits)}
          onChange={(event) => setTyped(event.target.value)}
        />
      </Choice>
      <Button type="submit" variant="primary" fullWidth loading={busy} disabled={isWrong}>
        {text('startQuestion')}
      </Button>
    </form>
  )
}

/**
 * The visible label is hidden from screen readers because the chips carry the same words as their
 * own label.
 */
function Choice({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="training-setup__choice">
      <span aria-hidden>{label}</span>
      {children}
    </div>
  )
}
