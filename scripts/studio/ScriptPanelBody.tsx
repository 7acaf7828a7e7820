/*
 * Chooses what fills the studio's body: an indicator's report, a backtest's report, the log, a
 * notice that the report is hidden during a replay, or an invitation to start. The choice is a
 * chain of early returns over the run store and the script store, so the order of the checks
 * decides which state wins. The hooks come before the first return, as React needs the same ones
 * in each render. The log is built once and handed to whichever report is shown, or stands alone.
 */
import { FlaskConical, Rewind } from 'lucide-react'
import { memo } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { InlineNotice } from '#app/kit/status/InlineNotice.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import type { ScriptKind } from '#packages/core/wire/scriptSync.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { BacktestReportView } from '#scripts/report/BacktestReportView.tsx'
import { IndicatorRunReport } from '#scripts/report/indicator/IndicatorRunReport.tsx'
import { eventBus } from '#services/events/pageEvents.ts'
import { getScriptRunLabel, useEditorScriptKind, useRunShortcutText } from './editorScript.ts'
import { ScriptConsole } from './log/ScriptLog.tsx'
import {
  useCurrentBacktestResult,
  useIsBacktestOutdated,
  useIsIndicatorRunOutdated,
  useIsRunAheadOfReplay,
  useStudioRunStore,
} from './run/studioRunStore.ts'

interface ScriptPanelBodyProps {
  onOpenCodeModal: () => void
}

/** The report of the last run, or what stands in its place. The memo keeps typing from rendering it again. */
export const ScriptPanelBody = memo(function ScriptPanelBody({ onOpenCodeModal }: ScriptPanelBodyProps) {
  // The kind of the script in the editor, which can differ from the kind of the report on show.
  const kind = useEditorScriptKind()
  const isRunning = useScriptStore((state) => state.isRunning)
  const logCount = useScriptStore((state) => state.outputLogs.length)
  const report = useCurrentBacktestResult()
  const isOutdated = useIsBacktestOutdated()
  // Undefined until an indicator has been run, and `shownKind` relies on that.
  const indicatorResult = useStudioRunStore((state) => state.lastIndicatorRun?.scriptResult)
  const isIndicatorOutdated = useIsIndicatorRunOutdated()
  // Until an indicator has been run, the backtest's report stays.
  const shownKind = kind === 'indicator' && indicatorResult ? 'indicator' : 'strategy'
  // Asks about the report that would be shown, not about the script in the editor, as the two
  // kinds may have been run at different points of the replay.
  const isHidden = useIsRunAheadOfReplay(shownKind)
  const hasFailed = useStudioRunStore((state) => state.hasFailed)
  const log = { console: <ScriptConsole />, logCount }

  // During a run an earlier backtest report stays in view if it may be shown. Without one the log
  // takes the whole body.
  if (isRunning && (!report || isHidden)) return log.console
  if (shownKind === 'indicator' && indicatorResult && !isHidden) {
    return (
      <>
        {isIndicatorOutdated && <OutdatedNotice />}
        <IndicatorRunReport result={indicatorResult} {...log} />
      </>
    )
  }
  // After a failed run this notice would hide the reason, so the failure falls through to the log
  // at the end.
  if (isHidden && !hasFailed) return <HiddenInReplay kind={kind} />
  // Reached with `isHidden` true when the last run failed. The check is repeated here so that the
  // hidden report does not appear after all.
  if (report && !isHidden)
    return <BacktestReportView result={report} isRunning={isRunning} isOutdated={isOutdated} {...log} />
  // The log says why there is no report.
  return hasFailed && logCount > 0 ? log.console : <NoReport onOpenCodeModal={onOpenCodeModal} />
})

/**
 * `kind` is that of the editor's script, so the hint names the button that a new run would use,
 * even if the hidden report is of the other kind.
 */
function HiddenInReplay({ kind }: { kind: ScriptKind }) {
  const { t } = useI18n()
  const hintKey = kind === 'strategy' ? 'scriptStudio.panels.body.replayHint' : 'scriptStudio.panels.body.replayRunHint'
  return (
    <div className="script-studio__empty">
      <EmptyState
        icon={<Icon icon={Rewind} size="lg" />}
        title={t('scriptStudio.panels.body.replayTitle')}
        description={t(hintKey, { runLabel: getScriptRunLabel(kind, t) })}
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

/**
 * Stands in when there is no report, and also after a failure that left no log lines. Its two
 * buttons lead to the code modal and to the templates in the gallery.
 */
function NoReport({ onOpenCodeModal }: ScriptPanelBodyProps) {
  const { t } = useI18n()
  const kind = useEditorScriptKind()
  // A strategy's hint and an indicator's hint differ, and the run label inside them follows the
  // same kind.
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
        <Button
          size="sm"
          // The first steps lead to a template, and from there to the button that runs it.
          data-guide-target={kind === 'strategy' ? undefined : 'start-from-template'}
          onClick={() => eventBus.emit('open-script-gallery', { initialTab: 'templates' })}
        >
          {t('scriptStudio.panels.body.fromTemplate')}
        </Button>
      </div>
      <p>{t('scriptStudio.panels.body.emptyShortcut', { shortcut: useRunShortcutText() })}</p>
    </div>
  )
}
