/*
 * Turns what the composer can currently offer into two lists of menu entries. An absent option
 * leaves its entry out, while a disabled one stays in the list with `disabled` set. Selecting bars
 * is the one entry that is there in any case. Labels are translated during the call, so the lists
 * must be built again after a change of language.
 */
import { ChartCandlestick, ImagePlus, ListChecks, ListFilter, SquareDashedMousePointer } from 'lucide-react'
import type { Glyph } from '#app/kit/button/Icon.tsx'
import { t } from '#app/i18n/i18n.ts'

export interface ComposerTool {
  key: string
  icon: Glyph
  label: string
  hint?: string
  detail?: string
  disabled: boolean
  run: () => void
}

/**
 * Spread into an entry as it is, which supplies the `disabled` and `run` that `ComposerTool`
 * requires.
 */
interface Offered {
  disabled: boolean
  run: () => void
}

interface ComposerToolOptions {
  /** Opens the chooser for pictures. Absent where no model reads them. */
  images?: Offered | undefined
  /**
   * `selecting` changes only the label; the same `run` serves to begin and to cancel.
   */
  selection: Offered & { selecting: boolean }
  /** Reads the chart's structure with one click. Absent where the service can't. */
  oneClick?: (Offered & { summary?: string | undefined; canPickTimeframes: boolean }) | undefined
  /** Searches a whole market by conditions. */
  screen?: Offered | undefined
  /** Looks through the watchlist. */
  checkup?: Offered | undefined
}

/** What the composer offers besides writing. `builtinSkills` are whole questions, and stand with the user's own. */
export function buildComposerTools({ images, selection, oneClick, screen, checkup }: ComposerToolOptions): {
  menuTools: ComposerTool[]
  builtinSkills: ComposerTool[]
} {
  const menuTools: ComposerTool[] = [
    ...(images ? [{ key: 'pick-image', icon: ImagePlus, label: t('agentCards.images.pick'), ...images }] : []),
    {
      key: 'select',
      icon: SquareDashedMousePointer,
      label: t(selection.selecting ? 'chartAgent.composer.cancelSelect' : 'chartAgent.composer.selectBars'),
      disabled: selection.disabled,
      run: selection.run,
    },
  ]
  const builtinSkills: ComposerTool[] = []
  if (oneClick) {
    // Taken apart instead of spread, because `summary` and `canPickTimeframes` are not fields of
    // an entry. An empty summary adds no `detail`.
    const { disabled, run, summary, canPickTimeframes } = oneClick
    builtinSkills.push({
      key: 'one-click',
      icon: ChartCandlestick,
      label: t('chartAgentStructure.launcher.run'),
      hint: t('chartAgentStructure.entry.caption'),
      ...(summary && { detail: summary }),
      disabled,
      run,
    })
    // A second entry beside the first, with the same `run`. `ComposerToolMenu` recognises its key
    // and opens the structure picker instead of running it.
    if (canPickTimeframes) {
      builtinSkills.push({
        key: 'one-click-pick',
        icon: ChartCandlestick,
        label: t('chartAgentStructure.set.menu.pick'),
        hint: t('chartAgentStructure.set.menu.pickCaption'),
        disabled,
        run,
      })
    }
  }
  if (screen) {
    builtinSkills.push({
      key: 'screen',
      icon: ListFilter,
      label: t('chartAgentScreen.launcher.button'),
      hint: t('chartAgentScreen.launcher.hint'),
      ...screen,
    })
  }
  // `ComposerToolMenu` compares this key too, to open the choice of groups, so both places must
  // change together.
  if (checkup) {
    builtinSkills.push({
      key: 'checkup',
      icon: ListChecks,
      label: t('agentCards.checkup.entry'),
      hint: t('agentCards.checkup.hint'),
      ...checkup,
    })
  }
  return { menuTools, builtinSkills }
}
