/*
 * Shows a popover with one slider for each shade in TRAINING_SHADES. The values come in through
 * useTrainingShades, and a moved slider writes straight back through updateTrainingShades, so
 * there is no draft to confirm or to drop on closing. Whether the popover is open is up to the
 * parent.
 */
import type { RefObject } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Slider } from '#app/kit/form/value/Slider.tsx'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import { TRAINING_SHADES, updateTrainingShades, useTrainingShades, type TrainingShade } from './trainingShades.ts'

/**
 * The key order of TRAINING_SHADES is the order of the rows. A shade added there gets its slider
 * here, and needs a text under miscUi.training.shade.
 */
const ROWS = Object.keys(TRAINING_SHADES) as TrainingShade[]

interface TrainingShadeDialogProps {
  anchorRef: RefObject<HTMLElement | null>
  isOpen: boolean
  onClose: () => void
}

/** How strongly the plan's zones and the revealed bars are shaded. */
export function TrainingShadeDialog({ anchorRef, isOpen, onClose }: TrainingShadeDialogProps) {
  const { t } = useI18n()
  const shades = useTrainingShades()
  return (
    <DropdownPortal
      anchorRef={anchorRef}
      isOpen={isOpen}
      onClose={onClose}
      role="dialog"
      ariaLabel={t('miscUi.training.shade.title')}
      className="ks-popover"
      placement="bottom-end"
      autoFocus
    >
      <div className="training-shades">
        <strong>{t('miscUi.training.shade.title')}</strong>
        {ROWS.map((shade) => (
          <label key={shade}>
            <span>{t(`miscUi.training.shade.${shade}`)}</span>
            <Slider
              min={0}
              max={TRAINING_SHADES[shade].max}
              value={shades[shade]}
              valueText={`${shades[shade]}%`}
              onChange={(value) => updateTrainingShades({ [shade]: value })}
            />
          </label>
        ))}
        <p>{t('miscUi.training.shade.hint')}</p>
      </div>
    </DropdownPortal>
  )
}
