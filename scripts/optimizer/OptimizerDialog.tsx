/*
 * Lets the user sweep a script's inputs over the bars of the studio's last backtest, then put the
 * outcome through a walk-forward check. Opening the dialog hands those bars to the optimiser's
 * store, and closing it cancels. OptimizerBody joins code, script id, bars and settings into one
 * subject, which goes to useScriptOptimizer for what is shown and to the handlers that start a
 * run. The results and the walk-forward section appear once the sweep has at least one row.
 */
import { useLayoutEffect, useRef } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { formatCount } from '#packages/core/numbers/decimals.ts'
import { readText } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useTimeframeLabel } from '#app/i18n/useTimeframeLabel.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Dialog, DialogPortal, type DialogProps } from '#app/kit/dialog/Dialog.tsx'
import { DialogContent } from '#app/kit/dialog/DialogContent.tsx'
import {
  DialogBody,
  DialogCloseButton,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '#app/kit/dialog/dialogParts.tsx'
import { InlineNotice } from '#app/kit/status/InlineNotice.tsx'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { LookaheadWarning } from '#scripts/report/LookaheadWarning.tsx'
import { backtestSettingsOf } from '#scripts/run/BacktestReport.ts'
import type { RunBars } from '#scripts/run/RunBars.ts'
import { isStillInEditor } from '#scripts/studio/EditorSnapshot.ts'
import { useStudioRunStore } from '#scripts/studio/run/studioRunStore.ts'
import {
  followStudio,
  handleApplyBestParams,
  handleCancel,
  handleOptimize,
  handleParse,
  handleSort,
  handleToggleParam,
  handleWalkForward,
  isInEditor,
  setParamRanges,
  useOptimizerStore,
} from './optimizerStore.ts'
import { OptimizerParamPanel } from './panels/OptimizerParamPanel.tsx'
import { OptimizerResultsPanel } from './panels/OptimizerResultsPanel.tsx'
import { RunProgress } from './panels/runStatus.tsx'
import { WalkForwardPanel } from './panels/WalkForwardPanel.tsx'
import type { Sweep } from './sweep/sweepStrategy.ts'
import { useScriptOptimizer } from './useScriptOptimizer.ts'
import './OptimizerDialog.css'

export function OptimizerDialog({ open, onOpenChange }: Omit<DialogProps, 'children'>) {
  const { t } = useI18n()
  const timeframeLabel = useTimeframeLabel()
  const { nameOf } = useInstrumentNames()
  const bars = useStudioRunStore((state) => state.lastBacktest?.bars)
  // The cleanup runs when the dialog closes, when it unmounts and when a new backtest brings other
  // bars. In the last case React calls handleCancel first and followStudio with the new bars after
  // it, so a run on the old bars is cancelled before the store moves on. As a layout effect it
  // runs before the browser paints the opened dialog.
  useLayoutEffect(() => {
    if (!open || !bars) return undefined
    followStudio(bars)
    // Behind a closed dialog nobody could stop a run.
    return handleCancel
  }, [open, bars])

  // Without a backtest there is nothing to optimise. This return has to stay below the hooks,
  // which React needs in the same order at each render.
  if (!bars) return null
  // The count in the description leaves out the warm-up: 1200 candles with a warmupCount of 200
  // are given as 1000.
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogPortal>
        <DialogContent size="lg" fillsNarrowWindow className="optimizer">
          <DialogHeader>
            <DialogTitle>{t('scriptStudio.codeModal.tabOptimizer')}</DialogTitle>
            <DialogDescription>
              {t('scriptStudio.panels.optimizer.subject', {
                name: nameOf(bars.symbol),
                timeframe: timeframeLabel(bars.timeframe),
                count: formatCount(bars.candles.length - bars.warmupCount),
              })}
            </DialogDescription>
            <DialogCloseButton />
          </DialogHeader>
          <Notices />
          <OptimizerBody bars={bars} onAsked={() => onOpenChange?.(false)} />
        </DialogContent>
      </DialogPortal>
    </Dialog>
  )
}

/** They stay in view while the body scrolls: a script that reads the future also passes the walk-forward check. */
function Notices() {
  const lastBacktest = useStudioRunStore((state) => state.lastBacktest)
  // The selector ignores the state it is handed. Going through useScriptStore makes
  // isStillInEditor get asked again whenever that store changes, so the backtest's notices go away
  // once its script is no longer the one in the editor.
  const isItsScript = useScriptStore(() => lastBacktest !== undefined && isStillInEditor(lastBacktest.request))
  const ofStudio = isItsScript ? lastBacktest?.report.notices : undefined
  // The sweep's notices win even when their list is empty, since ?? falls back only on null or
  // undefined. A finished sweep with no notices therefore shows none, whatever the last backtest
  // reported.
  const notices = useOptimizerStore((state) => state.sweep?.notices) ?? ofStudio
  return (
    <div className="optimizer__notices">
      {notices?.map(({ kind, message }, index) =>
        kind === 'lookahead' ? (
          <LookaheadWarning key={index} />
        ) : (
          <InlineNotice key={index}>{readText(message)}</InlineNotice>
        ),
      )}
    </div>
  )
}

function OptimizerBody({ bars, onAsked }: { bars: RunBars; onAsked: () => void }) {
  const code = useScriptStore((state) => state.currentCode)
  const scriptId = useScriptStore((state) => state.currentScriptId)
  // useShallow keeps the former object while its fields are equal, so a change elsewhere in the
  // script store, such as a keystroke, does not count as a change of settings.
  const usersSettings = useScriptStore(useShallow(backtestSettingsOf))
  const lastRequest = useStudioRunStore((state) => state.lastBacktest?.request)
  const paramRanges = useOptimizerStore((state) => state.paramRanges)
  // A backtest that repeats a ranking's row has its own settings, and so have the runs that vary its script.
  const isRepeated = lastRequest?.exactWindow !== undefined && isInEditor(lastRequest, paramRanges)
  // isRepeated can only be true when there is a lastRequest, so its settings are read without
  // another check. A request without exactWindow, or one that isInEditor turns down for these
  // ranges, leads to the user's own settings.
  const settings = isRepeated ? lastRequest.settings : usersSettings
  // The hook and both starting handlers get this same object, so what the panels show as current
  // and what a press would run are judged by the same code, bars and settings.
  const subject = { code, scriptId, bars, settings }
  const optimizer = useScriptOptimizer(subject)
  const { sweep } = optimizer
  // A sweep without rows leaves only the parameter panel. Calling onAsked closes the dialog, which
  // also cancels through the effect in OptimizerDialog.
  return (
    <DialogBody>
      <OptimizerParamPanel
        {...optimizer}
        onParse={handleParse}
        onOptimize={() => void handleOptimize(subject)}
        onToggleParam={handleToggleParam}
        onRangeChange={setParamRanges}
        onCancel={handleCancel}
      />
      {sweep && sweep.rows.length > 0 && (
        <>
          <OptimizerResultsPanel
            {...optimizer}
            sweep={sweep}
            resultCurrent={optimizer.optimizationCurrent}
            isBusy={optimizer.isOptimizing || optimizer.wfRunning}
            walkForward={optimizer.wfOfBest}
            onAsked={onAsked}
            onSort={handleSort}
            onApplyBestParams={handleApplyBestParams}
          />
          <WalkForwardSection
            {...optimizer}
            sweep={sweep}
            onAsked={onAsked}
            onStart={() => handleWalkForward(subject)}
          />
        </>
      )}
    </DialogBody>
  )
}

function WalkForwardSection(
  props: ReturnType<typeof useScriptOptimizer> & { sweep: Sweep; onStart: () => Promise<void>; onAsked: () => void },
) {
  const {
    sweep,
    isOptimizing,
    wfRunning,
    wfProgress: progress,
    wfResult,
    wfCurrent,
    walkForwardError,
    onStart,
    onAsked,
  } = props
  const { t } = useI18n()
  const sectionRef = useRef<HTMLElement>(null)

  async function validate(): Promise<void> {
    // The scroll waits for the run to end and then for the next frame, which gives React time to
    // render the report that makes the section taller. The section may be gone by then, hence the
    // optional call. With 'nearest' nothing moves if the section is already in view.
    await onStart()
    // The report arrives below the dialog's visible part.
    requestAnimationFrame(() => sectionRef.current?.scrollIntoView({ block: 'nearest' }))
  }

  // A running sweep disables the button outright. During its own run it is only marked with
  // aria-disabled, which blocks no press by itself, so the handler is taken away too; otherwise a
  // second press would start another validation.
  return (
    <section ref={sectionRef}>
      <header className="optimizer__heading">
        <h3>{t('scriptStudio.panels.wf.title')}</h3>
        <p>{t('scriptStudio.panels.wf.hint')}</p>
      </header>
      <div className="optimizer__run">
        <Button
          disabled={isOptimizing}
          aria-disabled={wfRunning}
          onClick={wfRunning ? undefined : () => void validate()}
        >
          {wfRunning
            ? t('scriptStudio.backtestExport.wfRunning', { progress })
            : t('scriptStudio.backtestExport.wfValidate')}
        </Button>
        {wfRunning && <RunProgress percent={progress} onStop={handleCancel} />}
        {walkForwardError && (
          <p role="alert" className="optimizer__failure">
            {walkForwardError}
          </p>
        )}
      </div>
      {wfResult && (
        <WalkForwardPanel
          sweep={sweep}
          result={wfResult}
          resultCurrent={wfCurrent}
          isBusy={isOptimizing || wfRunning}
          onAsked={onAsked}
        />
      )}
    </section>
  )
}
