import { useEffect, useMemo, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { GuidePointer } from '#features/first-steps/guide/GuidePointer.tsx'
import { visibleTargetRect } from '#features/first-steps/guide/guideGeometry.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import './HelpPointers.css'

/** An answer for which the help was searched names controls. */
const HELP_TOOL = 'search_help'
const MOST_POINTERS = 4
const SHOWN_MS = 10_000
/** A shorter name would be found in any text. */
const SHORTEST_NAME = 2
/**
 * Help answers have the names of controls in bold or in quotation marks. Elsewhere "more", "run" and "market" are
 * ordinary words, which would get a button each.
 */
const MARKED = /\*\*[^*\n]+\*\*|"[^"\n]+"|“[^”\n]+”|「[^」\n]+」|(?<![\p{L}\d])'[^'\n]+'/gu

/** Buttons for the controls that a help answer names. Each points at its control on the screen. */
export function HelpPointers({ turn, hidden = false }: { turn: Turn; hidden?: boolean }) {
  const { t, locale } = useI18n()
  const isHelp = !hidden && (turn.toolSteps ?? []).some(({ name }) => name === HELP_TOOL)
  const text = turn.answer.interpretation
  const names = useMemo(() => (isHelp ? namedControls(text, locale) : []), [isHelp, text, locale])
  const [active, setActive] = useState<{ name: string; target: string }>()

  useEffect(() => {
    if (!active) return undefined
    const end = () => setActive(undefined)
    const timer = setTimeout(end, SHOWN_MS)
    const control = findControl(active.name)
    return releaseAll(() => clearTimeout(timer), ...(control ? [listen(control, 'click', end)] : []))
  }, [active])

  if (names.length === 0) return null
  return (
    <div className="help-pointers" role="group" data-help-pointers data-testid="agent-help-pointers">
      <span>{t('chartAgent.helpPointers.label')}</span>
      {names.map((name) => (
        <Button
          key={name}
          size="xs"
          aria-label={t('chartAgent.helpPointers.show', { name })}
          aria-pressed={active?.name === name}
          onClick={() => {
            const target = active?.name === name ? undefined : findControl(name)?.dataset['guideTarget']
            setActive(target ? { name, target } : undefined)
          }}
        >
          {name}
        </Button>
      ))}
      {active && <GuidePointer target={active.target} label={t('shellUi.firstMinute.pointer.there')} />}
    </div>
  )
}

/** In the order in which the text names them. The locale takes part only through the names on the screen. */
function namedControls(text: string, _locale: string): string[] {
  const marked = (text.match(MARKED) ?? []).join('\n')
  const names = new Set(controlsOnScreen().map(controlName))
  return [...names]
    .filter((name) => name.length >= SHORTEST_NAME)
    .map((name) => ({ name, index: marked.search(mentionOf(name)) }))
    .filter(({ index }) => index >= 0)
    .sort((one, other) => one.index - other.index)
    .map(({ name }) => name)
    .slice(0, MOST_POINTERS)
}

/**
 * Finds "an alert" and "the indicator picker" for the buttons "Alerts" and "Indicators". Whole words count in Latin
 * script alone, since the others write no spaces between them.
 */
function mentionOf(name: string): RegExp {
  const singular = name.replace(/(?<=[a-z]{2})s$/i, '').replaceAll(/[.*+?^${}()|[\]\\/]/g, String.raw`\$&`)
  return new RegExp(String.raw`(?<![\p{Script=Latin}\d])${singular}s?(?![\p{Script=Latin}\d])`, 'iu')
}

function findControl(name: string): HTMLElement | undefined {
  return controlsOnScreen().find((control) => controlName(control) === name)
}

function controlsOnScreen(): HTMLElement[] {
  return [...document.querySelectorAll<HTMLElement>('[data-guide-target]')].filter(visibleTargetRect)
}

function controlName(control: HTMLElement): string {
  return (control.getAttribute('aria-label') ?? control.textContent).trim()
}
