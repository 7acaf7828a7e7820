/*
 * Shows how the Wyckoff recognition stands and lets the user change how its result is drawn.
 * Status, result, selection and parameters all come from one shared store, and the structure to
 * show is picked from them anew on each render. The controls write back to that store one field at
 * a time, so a change made here reaches its other readers too.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import {
  SettingsAction,
  SettingsActions,
  SettingsGroup,
  SettingsHint,
  SettingsSegmentedRow,
  SettingsToggleRow,
} from '#features/analyses/sheet/controls.tsx'
import { FirstChartNote } from '#features/analyses/sheet/firstChart.tsx'
import { LoginToViewState } from '#features/account/LoginToViewState.tsx'
import { pickWyckoffStructure } from '#packages/core/analysis/selectAnnotations.ts'
import { WyckoffStructureStore } from '#state/analyses/recognitionStores.ts'
import { WyckoffStructureCard } from './WyckoffStructureCard.tsx'

/**
 * Each value also ends a text key: 'L1' looks up settings.labelL1, so a new mode needs its own
 * text.
 */
const LABEL_MODES = ['L1', 'L2', 'L3'] as const

/** The status of the first chart's recognition, the card of the structure in focus, and what the charts draw. */
export function WyckoffSettingsSection() {
  const { t } = useI18n()
  const { status, result, selectedId, params, updateParams, resetParams } = WyckoffStructureStore()
  const structure = pickWyckoffStructure(result, selectedId)
  // 'ready' without a structure becomes 'empty', and 'ready' with one becomes false, which hides
  // the hint because the card speaks for itself. 'idle' gives false as well. Other statuses pass
  // through unchanged and need a text under chartUi.wyckoff.status, except 'signedOut', which
  // shows the login state instead.
  const statusName = status === 'ready' ? !structure && 'empty' : status !== 'idle' && status
  return (
    <>
      {status !== 'idle' && <FirstChartNote />}
      {statusName && (
        <SettingsHint role="status">
          {statusName === 'signedOut' ? <LoginToViewState /> : t(`chartUi.wyckoff.status.${statusName}`)}
        </SettingsHint>
      )}
      {structure && <WyckoffStructureCard structure={structure} />}
      <SettingsGroup>
        <SettingsSegmentedRow
          label={t('chartUi.wyckoff.settings.labelMode')}
          hint={t('chartUi.wyckoff.settings.labelHint')}
          value={params.labelMode}
          options={LABEL_MODES.map((value) => ({ value, label: t(`chartUi.wyckoff.settings.label${value}`) }))}
          onChange={(labelMode) => updateParams({ labelMode })}
        />
        <SettingsToggleRow
          label={t('chartUi.wyckoff.settings.showAllEvents')}
          hint={t('chartUi.wyckoff.settings.showAllEventsHint')}
          on={params.showAllEvents}
          onChange={(showAllEvents) => updateParams({ showAllEvents })}
        />
        <SettingsToggleRow
          label={t('chartUi.wyckoff.settings.showEnded')}
          hint={t('chartUi.wyckoff.settings.showEndedHint')}
          on={params.showEnded}
          onChange={(showEnded) => updateParams({ showEnded })}
        />
        <SettingsActions>
          <SettingsAction onClick={resetParams}>{t('chartUi.wyckoff.settings.reset')}</SettingsAction>
        </SettingsActions>
        <SettingsHint>{t('chartUi.wyckoff.card.disclaimer')}</SettingsHint>
      </SettingsGroup>
    </>
  )
}
