/*
 * Lays out the studio's top bar: the script's name, the actions, the run button and the button
 * that closes the studio. The kind of the script in the editor and the state of its last backtest
 * decide which actions appear. Opening the code, running and adding to the chart are left to the
 * caller's callbacks, while the library opens through the event bus. The bus also works inwards:
 * an event makes the run button flash for a moment.
 */
import { ChartSpline, CodeXml, LibraryBig, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { BacktestExportMenu } from '#scripts/report/export/BacktestExportMenu.tsx'
import { useBacktestExport } from '#scripts/report/export/useBacktestExport.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { useEditorScriptKind } from '#scripts/studio/editorScript.ts'
import { shownScriptName } from '#scripts/studio/files/scriptFiles.ts'
import {
  useCurrentBacktestResult,
  useIsRunAheadOfReplay,
  useStudioRunStore,
} from '#scripts/studio/run/studioRunStore.ts'
import { closeStudio } from '#scripts/studio/studioCommands.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { EditorScriptName } from './EditorScriptName.tsx'
import { RunButtonGroup, type RunControls } from './RunButtonGroup.tsx'
import { STUDIO_BAR_ACTIONS } from './studioBarActions.ts'
import './StudioActionBar.css'

/**
 * How long the run button flashes after an event, in milliseconds.
 */
const FLASH_MS = 2000

interface StudioActionBarProps extends RunControls {
  onOpenCodeModal: () => void
  onAddToChart: () => void
}

/**
 * Takes out the two callbacks that the bar uses itself and passes the rest on to RunButtonGroup as
 * they are.
 */
export function StudioActionBar({ onOpenCodeModal, onAddToChart, ...runControls }: StudioActionBarProps) {
  const { t } = useI18n()
  const kind = useEditorScriptKind()
  const result = useCurrentBacktestResult()
  // Hides the export even though a result exists. The export menu needs all three: a strategy in
  // the editor, a result, and a run that is not ahead of the replay.
  const isReportHidden = useIsRunAheadOfReplay('strategy')
  // testedScriptName is passed as a function, not called, so the name is read when the export asks
  // for it.
  const { exportReport } = useBacktestExport(result, testedScriptName)
  return (
    <div className="studio-bar" role="group" aria-label={t('scriptStudio.actionBar.label')}>
      <EditorScriptName />
      <div className="studio-bar__actions">
        <BarButton icon={CodeXml} label={t('scriptStudio.actionBar.edit')} onClick={onOpenCodeModal} />
        <BarButton
          icon={LibraryBig}
          label={t('scriptStudio.actionBar.library')}
          onClick={() => eventBus.emit('open-script-gallery', {})}
        />
        <span className="studio-bar__gap" />
        {STUDIO_BAR_ACTIONS.map(({ id, kinds, Control }) => (kinds?.includes(kind) ?? true) && <Control key={id} />)}
        {kind === 'strategy' && result && !isReportHidden && <BacktestExportMenu onExportReport={exportReport} />}
        {kind === 'indicator' && (
          <BarButton icon={ChartSpline} label={t('scriptStudio.actionBar.addToChart')} onClick={onAddToChart} />
        )}
      </div>
      <RunButtonGroup {...runControls} flashing={useRunButtonFlash()} />
      <IconButton
        size="sm"
        icon={<Icon icon={X} />}
        aria-label={t('scriptStudio.actionBar.close')}
        onClick={closeStudio}
      />
    </div>
  )
}

/** Another script may be in the editor by now. */
function testedScriptName(): string {
  // The id and code of the last backtest's request replace those of the editor in a copy of the
  // store's state, so the name is worked out for the tested script. There must have been a
  // backtest: without one, lastBacktest has no request to read.
  const { scriptId, code } = useStudioRunStore.getState().lastBacktest!.request
  return shownScriptName({ ...useScriptStore.getState(), currentScriptId: scriptId, currentCode: code })
}

/**
 * Calls onClick without arguments, so the callers' handlers never receive the click event.
 */
function BarButton({ icon, label, onClick }: { icon: Glyph; label: string; onClick: () => void }) {
  return (
    <Button variant="ghost" size="sm" icon={<Icon icon={icon} size="sm" />} onClick={() => onClick()}>
      {label}
    </Button>
  )
}

/**
 * Turns the event into a boolean that is true for FLASH_MS and then falls back to false by itself.
 */
function useRunButtonFlash(): boolean {
  const [isFlashing, setFlashing] = useState(false)
  useEffect(() => {
    const timer = new Timer()
    const flash = () => {
      setFlashing(true)
      timer.start(FLASH_MS, () => setFlashing(false))
    }
    // Unmounting ends the subscription and clears the timer together, so no late callback sets the
    // state of a bar that is gone.
    return releaseAll(eventBus.on('backtest:flash-run-btn', flash), () => timer.clear())
  }, [])
  return isFlashing
}
