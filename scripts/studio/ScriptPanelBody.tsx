import { FlaskConical, Rewind } from 'lucide-react'
import { memo } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { InlineNotice } from '#app/kit/status/InlineNotice.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { BacktestReportView } from '#scripts/report/BacktestReportView.tsx'
import { IndicatorRunReport } from '#scripts/report/indicator/IndicatorRunReport.tsx'
import type { BacktestReport } from '#scripts/run/BacktestReport.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isReplayed } from '#state/workspace/replay/replaySlice.ts'
import { getScriptRunLabel, useEditorScriptKind, useRunShortcutText } from './editorScript.ts'
import { ScriptConsole } from './log/ScriptLog.tsx'
import {
  useCurrentBacktestResult,
  useIsBacktestOutdated,
  useIsIndicatorRunOutdated,
  useStudioRunStore,
} from './run/studioRunStore.ts'

interface ScriptPanelBodyProps {
  onOpenCodeModal: () => void
}

/** The report of the last run, or what stands in its place. The memo keeps typing from rendering it again. */
export const ScriptPanelBody = memo(function ScriptPanelBody({ onOpenCodeModal }: ScriptPanelBodyProps) {
  const kind = useEditorScriptKind()
  const isRunning = useScriptStore((state) => state.isRunning)
  const logCount = useScriptStore((state) => state.outputLogs.length)
  const report = useCurrentBacktestResult()
  const isHidden = useAppStore((state) => !!report && givesReplayAway(state, report))
  const isOutdated = useIsBacktestOutdated()
  const indicatorResult = useStudioRunStore((state) => state.lastIndicatorRun?.scriptResult)
  const isIndicatorOutdated = useIsIndicatorRunOutdated()
  const hasFailed = useStudioRunStore((state) => state.hasFailed)
  const log = { console: <ScriptConsole />, logCount }

  if (isRunning && (!report || isHidden)) return log.console
  if (kind === 'indicator' && indicatorResult) {
    return (
      <>
        {isIndicatorOutdated && <OutdatedNotice />}
        <IndicatorRunReport result={indicatorResult} {...log} />
      </>
    )
  }
  if (isHidden && !hasFailed) return <HiddenInReplay />
  if (report && !isHidden)
    return <BacktestReportView result={report} isRunning={isRunning} isOutdated={isOutdated} {...log} />
  // The log says why there is no report.
  return hasFailed && logCount > 0 ? log.console : <NoReport onOpenCodeModal={onOpenCodeModal} />
})

function givesReplayAway(state: AppState, { symbol, candles }: BacktestReport): boolean {
  const { replayCursorTime } = state
  return replayCursorTime !== null && isReplayed(state, symbol) && candles.time.at(-1)! > replayCursorTime
}

function HiddenInReplay() {
  const { t } = useI18n()
  return (
    <div className="script-studio__empty">
      <EmptyState
        icon={<Icon icon={Rewind} size="lg" />}
        title={t('scriptStudio.panels.body.replayTitle')}
        description={t('scriptStudio.panels.body.replayHint', { runLabel: getScriptRunLabel('strategy', t) })}
      />
    </div>
  )
}

function OutdatedNotice() {
  const { t } = useI18n()
  return (
    <div className="script-studio__notice">
      <InlineNotice>{t('scriptStudio.report.outdatedHint')}</InlineNotice>
    </div>
  )
}

function NoReport({ onOpenCodeModal }: ScriptPanelBodyProps) {
  const { t } = useI18n()
  const kind = useEditorScriptKind()
  const hintKey =
    kind === 'strategy' ? 'scriptStudio.panels.body.emptyHintReport' : 'scriptStudio.panels.body.emptyHintChart'
  return (
    <div className="script-studio__empty">
      <EmptyState
        icon={<Icon icon={FlaskConical} size="lg" />}
        title={t('scriptStudio.panels.body.emptyTitle')}
        description={t(hintKey, { runLabel: getScriptRunLabel(kind, t) })}
      />
      <div>
        <Button size="sm" onClick={onOpenCodeModal}>
          {t('scriptStudio.panels.body.openEditor')}
        </Button>
        <Button size="sm" onClick={() => eventBus.emit('open-script-gallery', { initialTab: 'templates' })}>
          {t('scriptStudio.panels.body.fromTemplate')}
        </Button>
      </div>
      <p>{t('scriptStudio.panels.body.emptyShortcut', { shortcut: useRunShortcutText() })}</p>
    </div>
  )
}
