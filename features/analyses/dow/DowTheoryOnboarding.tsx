/*
 * Shows a short guide to Dow theory in a dialog, one step at a time, from a fixed list of steps. A
 * local position picks the step, and the primary button moves it forward until the last one, where
 * it switches on the Chan Lun indicator instead. Every way out ends in `onClose`, so the parent
 * decides what closing means and must then unmount the dialog.
 */
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Dialog, DialogPortal } from '#app/kit/dialog/Dialog.tsx'
import { DialogContent } from '#app/kit/dialog/DialogContent.tsx'
import { DialogBody, DialogFooter, DialogHeader, DialogTitle } from '#app/kit/dialog/dialogParts.tsx'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { setAdvancedIndicatorVisible } from '#state/workspace/charts/indicatorSlice.ts'
import './DowTheoryOnboarding.css'

const THEORY_AGE_YEARS = 120

/**
 * Titles serve as React keys for the dots, and the texts and hints as keys within their step, so
 * titles must differ between steps, and texts within one.
 */
interface Step {
  title: string
  intro: string
  /** A mark of "up", "down" or "range" is a swatch of that band's colour. */
  items: [mark: string, text: string][]
  hints: string[]
}

/** The texts are names under `chartUi.dowOnboarding`. */
const STEPS: Step[] = [
  {
    title: 'welcomeTitle',
    intro: 'welcomeBody',
    items: ['bulletDirection', 'bulletSwings', 'bulletReversal', 'bulletVolume'].map((text) => ['·', text]),
    hints: [],
  },
  {
    title: 'whatYouSeeTitle',
    intro: 'overlayIntro',
    items: [
      ['up', 'upSegmentBg'],
      ['down', 'downSegmentBg'],
      ['range', 'rangeSegmentBg'],
      ['123', 'circle123'],
      ['2B', 'diamond2B'],
      ['HH', 'swingMarks'],
      ['✓ ✗', 'volumeMarks'],
    ],
    hints: ['hoverHint', 'legendExtra'],
  },
  {
    title: 'pairTitle',
    intro: 'pairIntro',
    items: [
      ['1', 'dowTheoryStep'],
      ['2', 'chanLunStep'],
      ['3', 'resonanceStep'],
    ],
    hints: ['toolRoles'],
  },
]

/** Three steps on what Dow theory shows. It is mounted while it is open, so it always begins with the first. */
export function DowTheoryOnboarding({ onClose }: { onClose: () => void }) {
  const { t } = useI18n()
  const [position, setPosition] = useState(0)
  // The assertion holds because the position starts at 0 and grows only while the step is not the
  // last.
  const step = STEPS[position]!
  const isLast = position === STEPS.length - 1
  // The years go along with every text, so any of them may use that placeholder.
  const say = (name: string) => t(`chartUi.dowOnboarding.${name}`, { years: THEORY_AGE_YEARS })

  function openChanLun(): void {
    // Reads the store at the moment of the click, so the dialog does not subscribe to it and
    // render again on its changes.
    setAdvancedIndicatorVisible(useAppStore.getState(), 'CHANLUN', true)
    onClose()
  }

  // `open` is constant, so the only change the dialog can ask for is to close. A dot that is not
  // current gets `undefined` rather than `false`, since React would write `data-current="false"`
  // and a selector on the attribute alone would still match.
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogPortal>
        <DialogContent size="sm" className="dow-onboarding">
          <DialogHeader>
            <DialogTitle>{say(step.title)}</DialogTitle>
          </DialogHeader>
          <DialogBody>
            <p>{say(step.intro)}</p>
            <ul>
              {step.items.map(([mark, text]) => (
                <li key={text} data-mark={mark}>
                  {say(text)}
                </li>
              ))}
            </ul>
            {step.hints.map((hint) => (
              <p key={hint} className="dow-onboarding__hint">
                {say(hint)}
              </p>
            ))}
          </DialogBody>
          <DialogFooter>
            <span className="dow-onboarding__dots" aria-hidden>
              {STEPS.map((each) => (
                <i key={each.title} data-current={each === step || undefined} />
              ))}
            </span>
            <Button variant="ghost" onClick={onClose}>
              {say(isLast ? 'later' : 'ctaSkip')}
            </Button>
            <Button variant="primary" onClick={isLast ? openChanLun : () => setPosition(position + 1)}>
              {say(isLast ? 'openChanLun' : 'ctaNext')}
            </Button>
          </DialogFooter>
        </DialogContent>
      </DialogPortal>
    </Dialog>
  )
}
