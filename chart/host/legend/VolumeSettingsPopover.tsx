/*
 * Shows the volume's settings in a dropdown at the given anchor: a switch for its moving average
 * and a field for the period. Both fields read the workspace store and write to it at once, so
 * there is nothing to confirm and closing discards nothing.
 */
import type { RefObject } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Switch } from '#app/kit/form/choice/Switch.tsx'
import { NumberInput } from '#app/kit/form/field/NumberInput.tsx'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import { normalizeVolumeMaPeriod, VOLUME_MA_PERIOD_BOUNDS } from '#packages/core/chart/ChartSettings.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

interface VolumeSettingsPopoverProps {
  anchorRef: RefObject<HTMLElement | null>
  isOpen: boolean
  onClose: () => void
}

export function VolumeSettingsPopover(props: VolumeSettingsPopoverProps) {
  const { t } = useI18n()
  const title = t('chartUi.volumeSettings.title')
  return (
    <DropdownPortal {...props} role="dialog" className="ks-popover volume-settings" ariaLabel={title} autoFocus>
      <strong>{title}</strong>
      <VolumeFields />
    </DropdownPortal>
  )
}

/**
 * A typed number is stored if normalizing leaves it unchanged. An empty field gives null and is
 * passed over, as is a number that would be altered, so the last good period stays in the store
 * during typing. Switching the average off disables the field but does not touch the stored
 * period.
 */
function VolumeFields() {
  const { t } = useI18n()
  const isOn = useAppStore((state) => state.chartSettings.volumeMaEnabled)
  const period = useAppStore((state) => state.chartSettings.volumeMaPeriod)
  const update = useAppStore((state) => state.updateChartSettings)
  return (
    <>
      <Switch
        size="sm"
        label={t('chartUi.volumeSettings.ma')}
        labelPlacement="left"
        checked={isOn}
        onChange={(event) => update({ volumeMaEnabled: event.target.checked })}
      />
      <NumberInput
        size="sm"
        label={t('chartUi.volumeSettings.period')}
        {...VOLUME_MA_PERIOD_BOUNDS}
        disabled={!isOn}
        value={period}
        onType={(number) =>
          number !== null && normalizeVolumeMaPeriod(number) === number && update({ volumeMaPeriod: number })
        }
      />
    </>
  )
}
