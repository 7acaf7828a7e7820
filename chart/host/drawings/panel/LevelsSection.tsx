/*
 * Renders editable rows for the levels of a drawing, and a fill and direction row for tools that
 * draw bands between levels. Each edit builds a new level list from the drawing's current one and
 * hands it whole to the manager under the drawing's id; no draft list is kept here. The rows show
 * just the head of the list, up to the limit, but edits go into the full list, so levels past the
 * limit survive them. Reset bypasses the list and is left to the manager. The band controls write
 * ordinary style fields through the shared style helpers instead.
 */
import { Plus, RotateCcw } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { CloseIcon, Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Checkbox } from '#app/kit/form/choice/Checkbox.tsx'
import { ColorField } from '#app/kit/form/value/ColorField.tsx'
import { MAX_SHOWN_LEVELS } from '#chart/drawings/fibonacci/FibonacciDrawing.ts'
import { NEUTRAL_LEVEL_COLOR } from '#chart/drawings/fibonacci/levels.ts'
import type { FibLevel } from '#chart/drawings/model/DrawingStyle.ts'
import { NumberField, ShareSlider, PropertyRow, restyle, StyleSwitch, type SectionProps } from './controls.tsx'

/** A new level lies this far beyond the outermost, where it can be seen at once. */
const NEW_LEVEL_STEP = 0.5

/** The ratios of a Fibonacci tool. What is changed here also becomes the tool's default. */
export function LevelsSection({ editor: { manager }, drawing: { id, fibLevels = [] } }: SectionProps) {
  const { t } = useI18n()
  // A slice from the start keeps each row's index equal to its index in fibLevels, which the edit
  // and remove handlers rely on. Filtering or sorting here would make them hit the wrong level.
  const shown = fibLevels.slice(0, MAX_SHOWN_LEVELS)
  const save = (levels: FibLevel[]) => manager.updateFibLevelsById(id, levels)
  const add = () => {
    // The 0 gives an empty or all-negative list a starting point, so its first new level is 0.5.
    // With 1.618 as the highest, the new one is 2.118. Rounding to six decimals cuts off the tail
    // that adding floats can leave.
    const value = Number((Math.max(0, ...shown.map((level) => level.value)) + NEW_LEVEL_STEP).toFixed(6))
    save([...fibLevels, { value, visible: true, color: NEUTRAL_LEVEL_COLOR }])
  }
  return (
    <div className="drawing-properties__levels" role="group" aria-label={t('chartUi.drawing.levels.title')}>
      {shown.map((level, index) => {
        // The neutral colour is a fallback for display. Other edits spread the level itself, so
        // one without a colour stays without until a colour is chosen.
        const { value, visible, color = NEUTRAL_LEVEL_COLOR } = level
        // Copies both the list and the level, so the drawing's own array is not altered before the
        // manager gets the new one.
        const change = (patch: Partial<FibLevel>) => save(fibLevels.with(index, { ...level, ...patch }))
        return (
          <div key={index}>
            <Checkbox
              aria-label={t('chartUi.drawing.levels.show', { value })}
              checked={visible}
              onChange={(event) => change({ visible: event.target.checked })}
            />
            <NumberField
              label={t('chartUi.drawing.levels.value', { number: index + 1 })}
              value={value}
              onCommit={(typed) => change({ value: typed })}
            />
            <ColorField
              label={t('chartUi.drawing.levels.color', { value })}
              value={color}
              onChange={(chosen) => change({ color: chosen })}
            />
            <IconButton
              icon={<CloseIcon size="sm" />}
              aria-label={t('chartUi.drawing.levels.remove', { value })}
              onClick={() => save(fibLevels.toSpliced(index, 1))}
            />
          </div>
        )
      })}
      <div>
        <Button variant="ghost" icon={<Icon icon={Plus} />} disabled={shown.length === MAX_SHOWN_LEVELS} onClick={add}>
          {t('chartUi.drawing.levels.add')}
        </Button>
        <Button variant="ghost" icon={<Icon icon={RotateCcw} />} onClick={() => manager.resetFibLevelsById(id)}>
          {t('chartUi.drawing.levels.reset')}
        </Button>
      </div>
    </div>
  )
}

/** The section for tools whose levels are prices. */
export function LevelBandsSection(section: SectionProps) {
  const { t } = useI18n()
  return (
    <>
      <PropertyRow label={t('chartUi.drawing.fill')}>
        <ShareSlider
          label={t('chartUi.drawing.fillOpacity')}
          share={section.drawing.style.fibFillOpacity ?? 0}
          onChange={(fibFillOpacity) => restyle(section, { fibFillOpacity })}
        />
      </PropertyRow>
      <StyleSwitch {...section} field="fibReverse" label={t('chartUi.drawing.levels.reverse')} />
    </>
  )
}
