// The studio's log in its two places: the console beside a report, and the output panel of the large editor.
import { Eraser, SquareTerminal } from 'lucide-react'
import { useLayoutEffect, useRef, useState, type ReactNode } from 'react'
import { AskAiButton } from '#agent/asking/entry/AskAiButton.tsx'
import { formatDate } from '#app/i18n/time/dateTexts.ts'
import { displayTimeZone } from '#app/i18n/time/secondaryClock.ts'
import { readText } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { ToggleChips } from '#app/kit/form/choice/Chips.tsx'
import { PanelHeader } from '#app/kit/status/PanelHeader.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { formatCount } from '#packages/core/numbers/decimals.ts'
import { askAboutScriptError } from '#scripts/ask/askAboutScriptError.ts'
import { translateScriptMessage } from '#scripts/editor/translateScriptMessage.ts'
import type { ScriptLogCategory } from '#scripts/library/classifyScriptLogCategory.ts'
import type { ScriptLogEntry } from '#scripts/library/store/ScriptState.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { getScriptRunLabel, useEditorScriptKind, useRunShortcutText } from '#scripts/studio/editorScript.ts'
import './ScriptLog.css'

/**
 * Counts entries left after the filter, not the whole log. With 620 of them the list drops the
 * oldest 120 and says so above the rest; with exactly 500 it shows them all and no remark.
 */
const MAX_SHOWN_ENTRIES = 500

/**
 * The keys are also the chip values that get compared with an entry's level, and their order is
 * the order of the chips. The record type makes a new level fail to compile until it has a text
 * here.
 */
const LEVEL_KEYS: Record<ScriptLogEntry['level'], string> = {
  info: 'scriptStudio.panels.levelInfo',
  warn: 'scriptStudio.panels.levelWarn',
  error: 'scriptStudio.panels.levelError',
  success: 'scriptStudio.panels.levelSuccess',
}

/**
 * Shares one list of hidden values with the levels, so a key added here must not equal a level's
 * name, or one chip would switch both.
 */
const CATEGORY_KEYS: Record<ScriptLogCategory, string> = {
  lifecycle: 'scriptStudio.panels.catLifecycle',
  syntax: 'scriptStudio.panels.catSyntax',
  data: 'scriptStudio.panels.catData',
  market: 'scriptStudio.panels.catMarket',
  engine: 'scriptStudio.panels.catEngine',
  outcome: 'scriptStudio.panels.catOutcome',
  diagnosis: 'scriptStudio.panels.catDiagnosis',
}

/**
 * Filters by level only. The clear button sits in the filter bar, so it goes away together with
 * the bar when the log is empty.
 */
export function ScriptConsole() {
  const { t } = useI18n()
  const empty = (
    <EmptyState icon={<Icon icon={SquareTerminal} size="lg" />} title={t('scriptStudio.panels.consoleEmpty')} />
  )
  return <ScriptLogPanel empty={empty} trailing={<ClearButton />} />
}

/** `onAsked` takes away what would cover the agent's panel. */
export function ScriptOutputPanel({ onAsked }: { onAsked: () => void }) {
  const { t } = useI18n()
  const runLabel = getScriptRunLabel(useEditorScriptKind(), t)
  // Built on every render, even when the log has entries, because it calls `useRunShortcutText`.
  // Building it only for an empty log would change the order of hooks between renders.
  const empty = (
    <EmptyState
      icon={<Icon icon={SquareTerminal} size="lg" />}
      title={t('scriptStudio.panels.logsEmpty', { runLabel, runShortcut: useRunShortcutText() })}
      description={t('scriptStudio.panels.logsEmptyHint')}
    />
  )
  return (
    <section className="script-output">
      <PanelHeader
        title={t('scriptStudio.codeModal.tabLogs')}
        subject={t('scriptStudio.backtestExport.outputSubtitle')}
        actions={<ClearButton />}
      />
      <ScriptLogPanel empty={empty} filtersCategories onAsked={onAsked} />
    </section>
  )
}

interface ScriptLogPanelProps {
  empty: ReactNode
  /**
   * Left out, no category chip is made, so categories can't be hidden.
   */
  filtersCategories?: boolean
  /** Stands at the end of the filter bar. */
  trailing?: ReactNode
  onAsked?: () => void
}

/**
 * Remembers what is switched off rather than what is on, so a category that turns up later shows
 * at once. That choice belongs to the mounted panel: it outlasts an emptied log, and the two
 * places don't share it.
 */
function ScriptLogPanel({ empty, filtersCategories = false, trailing, onAsked }: ScriptLogPanelProps) {
  const { t } = useI18n()
  const logs = useScriptStore((state) => state.outputLogs)
  // An error of an older text may be mended already. Of all texts, only the last one logged can be the editor's.
  const lastCode = logs.findLast(({ error }) => error)?.error?.code
  // Selecting the comparison instead of the text rerenders the panel only when the answer flips,
  // not at each keystroke. Without an error in the log `lastCode` is undefined and equals no text.
  const isLastCodeOpen = useScriptStore((state) => state.currentCode === lastCode)
  // Levels and categories have no name in common, so one list holds both.
  const [hidden, setHidden] = useState<readonly string[]>([])
  const scrollRef = useRef<HTMLDivElement>(null)
  // Runs before the browser paints, so new lines appear with the list already at its end. It
  // depends on `logs` alone: switching a chip leaves the scroll position to the browser.
  useLayoutEffect(() => {
    if (logs.length > 0) scrollRef.current?.scrollTo({ top: scrollRef.current.scrollHeight })
  }, [logs])
  // Must stay below the hooks above, which have to run in the same order whether or not there are
  // entries.
  if (logs.length === 0) return <div className="script-log script-log--empty">{empty}</div>

  // Counts over the whole log, so a chip that is switched off still tells how much it hides. Zero
  // becomes undefined: a level then stands without a number, and a category loses its chip below.
  const chipOf = ([value, key]: [string, string]) => {
    const count = logs.filter(({ level, category }) => level === value || category === value).length
    return { value, label: t(key), count: count || undefined }
  }
  const categories = filtersCategories ? Object.entries(CATEGORY_KEYS).map(chipOf) : []
  const chips = [...Object.entries(LEVEL_KEYS).map(chipOf), ...categories.filter(({ count }) => count)]
  const shown = chips.map(({ value }) => value).filter((value) => !hidden.includes(value))
  // An entry needs both its level and its category switched on. With `warn` and `data` hidden, an
  // `info` entry about `data` is gone too. An entry without a category gets the empty string,
  // which no chip can hide.
  const entries = logs.filter(({ level, category = '' }) => !hidden.includes(level) && !hidden.includes(category))

  // From `['info']`, pressing `warn` gives `['info', 'warn']`, and pressing `info` after that
  // gives `['warn']`. Pressing `all` brings everything back, but never hides everything.
  function toggle(value: string): void {
    if (value === 'all') setHidden([])
    else setHidden(hidden.includes(value) ? hidden.filter((other) => other !== value) : [...hidden, value])
  }

  return (
    <div className="script-log">
      <div className="script-log__filters">
        <ToggleChips
          options={[{ value: 'all', label: t('scriptStudio.common.all'), count: logs.length }, ...chips]}
          pressed={hidden.length === 0 ? ['all', ...shown] : shown}
          onToggle={toggle}
        />
        {trailing}
      </div>
      <div
        ref={scrollRef}
        className="script-log__lines"
        role="log"
        aria-label={t('scriptStudio.codeModal.tabLogs')}
        tabIndex={0}
      >
        {entries.length === 0 && <p className="script-log__remark">{t('scriptStudio.panels.logHidden')}</p>}
        {entries.length > MAX_SHOWN_ENTRIES && (
          <p className="script-log__remark">
            {t('scriptStudio.panels.logCut', { count: formatCount(MAX_SHOWN_ENTRIES) })}
          </p>
        )}
        {entries.slice(-MAX_SHOWN_ENTRIES).map(({ time, level, message, error }, index) => {
          // A message may be a function, as `startNewScript` logs it, so its text is made at
          // render and not when it was logged. The same finished text goes along with the question
          // to the agent.
          const text = translateScriptMessage(readText(message))
          return (
            <p key={index} data-level={level}>
              <time>{formatDate(time, 'timeWithSeconds', { timeZone: displayTimeZone() })}</time>
              <span className="script-log__level">{t(LEVEL_KEYS[level])}</span>
              <span>
                {text}
                {error && isLastCodeOpen && error.code === lastCode && (
                  <AskAiButton mark scene="script.error" onAsk={() => askAboutScriptError(error, text, onAsked)} />
                )}
              </span>
            </p>
          )
        })}
      </div>
    </div>
  )
}

/**
 * Takes the store's action at the click, so the button has no subscription and doesn't rerender as
 * the log grows.
 */
function ClearButton() {
  const { t } = useI18n()
  const label = t('scriptStudio.common.clearLogs')
  return (
    <Tooltip content={label}>
      <IconButton
        size="sm"
        icon={<Icon icon={Eraser} size="sm" />}
        aria-label={label}
        onClick={() => useScriptStore.getState().clearOutputLogs()}
      />
    </Tooltip>
  )
}
