// The sections that only one tool or a few have.
import { useI18n } from '#app/i18n/useI18n.ts'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { Select } from '#app/kit/form/field/Select.tsx'
import { ColorField } from '#app/kit/form/value/ColorField.tsx'
import { step } from '#chart/drawings/history/UndoRecorder.ts'
import { PositionDrawing } from '#chart/drawings/measures/PositionDrawing.ts'
import { DEFAULT_POSITION_CONFIG, type PositionConfig } from '#chart/drawings/measures/positionSizing.ts'
import { VolumeProfileRegionDrawing } from '#chart/drawings/measures/VolumeProfileRegionDrawing.ts'
import { MAX_VWAP_BANDS } from '#chart/drawings/model/DrawingStyle.ts'
import { slopeDegrees } from '#chart/drawings/model/geometry.ts'
import { PRICE_SOURCES, type PriceSourceName } from '#packages/core/indicators/priceSources.ts'
import type { VolumeProfileParams } from '#packages/core/indicators/VolumeProfileParams.ts'
import {
  NumberRow,
  PropertyRow,
  PropertySwitch,
  restyle,
  ShareSlider,
  StyleColor,
  StyleSwitch,
  type SectionProps,
} from './controls.tsx'
import { LineStyleMenu, LineWidthMenu } from './lookSections.tsx'

/**
 * The keys of the default config decide which rows PositionSection shows and in what order.
 * Object.keys is typed as string[], hence the cast. A key added to the defaults gets a row by
 * itself, and then needs a text under `chartUi.drawing.position`.
 */
const POSITION_FIELDS = Object.keys(DEFAULT_POSITION_CONFIG) as (keyof PositionConfig)[]

export function AxisTagSection(section: SectionProps) {
  const { t } = useI18n()
  // Only the wording depends on the type: a vertical line marks a date, the others a price. Both
  // cases switch the same style field, `showLabel`.
  const isDate = section.drawing.type === 'verticalLine'
  return (
    <StyleSwitch
      {...section}
      field="showLabel"
      label={t(isDate ? 'chartUi.drawing.dateTag' : 'chartUi.drawing.priceTag')}
    />
  )
}

export function MidlineSection(section: SectionProps) {
  const { t } = useI18n()
  return <StyleSwitch {...section} field="showChannelMidline" label={t('chartUi.drawing.midline')} />
}

/**
 * The angle is not stored as a style. It is worked out from the first two points on each render,
 * and a typed one goes to the manager, which changes the drawing by its id. Without both points
 * the row gets null.
 */
export function AngleSection({ editor: { manager }, drawing: { id, points, locked } }: SectionProps) {
  const { t } = useI18n()
  const [from, to] = points
  return (
    <NumberRow
      label={t('chartUi.drawing.angle')}
      value={from && to ? slopeDegrees(from, to) : null}
      decimals={1}
      disabled={locked}
      onCommit={(degrees) => manager.updateTrendAngleById(id, degrees)}
    />
  )
}

export function TextBoxSection(section: SectionProps) {
  const { t } = useI18n()
  // The background's opacity falls back to `fillOpacity`, and that to 0. Since the fallback uses
  // `??`, a chosen 0 stays: 0 over a fill of 0.3 shows 0, while undefined shows 0.3. The slider
  // writes only `textBackgroundOpacity`, so the fill keeps its own value. The border has no width
  // of its own and shares `lineWidth`.
  const { textBackgroundVisible, textBackgroundOpacity, fillOpacity = 0, textBorderVisible } = section.drawing.style
  return (
    <>
      <StyleSwitch {...section} field="textWrap" label={t('chartUi.drawing.textBox.wrap')} />
      <StyleSwitch {...section} field="textBackgroundVisible" label={t('chartUi.drawing.textBox.background')} />
      {textBackgroundVisible && (
        <PropertyRow label={t('chartUi.drawing.fill')}>
          <ShareSlider
            label={t('chartUi.drawing.fillOpacity')}
            share={textBackgroundOpacity ?? fillOpacity}
            onChange={(share) => restyle(section, { textBackgroundOpacity: share })}
          />
          <StyleColor {...section} field="textBackgroundColor" label={t('chartUi.drawing.textBox.backgroundColor')} />
        </PropertyRow>
      )}
      <StyleSwitch {...section} field="textBorderVisible" label={t('chartUi.drawing.textBox.border')} />
      {textBorderVisible && (
        <PropertyRow label={t('chartUi.drawing.textBox.borderColor')}>
          <LineWidthMenu
            value={section.drawing.style.lineWidth}
            onChange={(lineWidth) => restyle(section, { lineWidth })}
          />
          <StyleColor {...section} field="textBorderColor" label={t('chartUi.drawing.textBox.borderColor')} />
        </PropertyRow>
      )}
    </>
  )
}

/** The drawing keeps its value for one that it cannot use, such as an account of 0, and the field then shows that again. */
export function PositionSection({ editor: { manager }, drawing }: SectionProps) {
  const { t } = useI18n()
  // The check also narrows the type, which gives access to `config`. It has to come after useI18n,
  // since hooks must run in the same order on every render.
  if (!(drawing instanceof PositionDrawing)) return null
  // Each row commits a patch of its one field, so the others are not sent along. Only
  // `riskRewardRatio` gets two decimals and is disabled on a locked drawing. For the other fields
  // the condition is false, and spreading false adds no props.
  return POSITION_FIELDS.map((field) => (
    <NumberRow
      key={field}
      label={t(`chartUi.drawing.position.${field}`)}
      value={drawing.config[field]}
      {...(field === 'riskRewardRatio' && { decimals: 2, disabled: drawing.locked })}
      onCommit={(typed) => manager.updatePositionConfigById(drawing.id, { [field]: typed })}
    />
  ))
}

export function VwapSection(section: SectionProps) {
  const { t } = useI18n()
  // These defaults are only for display. Nothing is written to the style until the user picks a
  // value.
  const { vwapSource = 'hlc3', vwapBands = 0 } = section.drawing.style
  // A source with a digit in its name is a formula and reads the same in every language, so `hlc3`
  // becomes `HLC3` without a lookup. A name without digits is translated.
  const nameOf = (source: string) =>
    /\d/.test(source) ? source.toUpperCase() : t(`chartUi.drawing.vwap.sources.${source}`)
  // Segmented works with strings, so the band count is turned into text for it and back into a
  // number on a change. The choices start at 0, which is why the array is one longer than the
  // maximum: a maximum of 3 would give 0, 1, 2 and 3.
  return (
    <>
      <PropertyRow label={t('chartUi.drawing.vwap.source')}>
        <Select
          aria-label={t('chartUi.drawing.vwap.source')}
          value={vwapSource}
          options={PRICE_SOURCES.map((source) => ({ value: source, label: nameOf(source) }))}
          onChange={(event) => restyle(section, { vwapSource: event.target.value as PriceSourceName })}
        />
      </PropertyRow>
      <PropertyRow label={t('chartUi.drawing.vwap.bands')}>
        <Segmented
          aria-label={t('chartUi.drawing.vwap.bands')}
          value={String(vwapBands)}
          options={Array.from({ length: MAX_VWAP_BANDS + 1 }, (_, count) => ({
            value: String(count),
            label: String(count),
          }))}
          onChange={(count) => restyle(section, { vwapBands: Number(count) })}
        />
      </PropertyRow>
    </>
  )
}

export function ProfileSection({ editor: { manager }, drawing }: SectionProps) {
  const { t } = useI18n()
  if (!(drawing instanceof VolumeProfileRegionDrawing)) return null
  // The params are read anew on each render and not copied into state, so the rows show what the
  // drawing holds.
  const params = drawing.getParams()
  // Every control below writes through this helper. The change then runs inside the manager's
  // `editById`, under one step name marked `folds`, and passes on only the fields that changed.
  // Calling `setParams` directly would leave the manager out of the edit.
  const change = (changes: Partial<VolumeProfileParams>) =>
    manager.editById(drawing.id, step('adjustVolumeProfileParams', { folds: true }), () => drawing.setParams(changes))
  // The param's own name is the last part of the text key, so a param added to a list below needs
  // a text of that name.
  const labelOf = (name: keyof VolumeProfileParams) => t(`chartUi.drawing.profile.${name}`)
  // The names are grouped by the control that suits them: typed numbers, sliders for shares, and
  // switches. `as const` keeps them as literals, so that `params[name]` has the type its control
  // expects. The line row edits the value area's lines and is left out while the value area is
  // hidden.
  return (
    <>
      {(['rowCount', 'valueAreaPercent'] as const).map((name) => (
        <NumberRow
          key={name}
          label={labelOf(name)}
          value={params[name]}
          onCommit={(typed) => change({ [name]: typed })}
        />
      ))}
      {(['widthPercent', 'opacity'] as const).map((name) => (
        <PropertyRow key={name} label={labelOf(name)}>
          <ShareSlider label={labelOf(name)} share={params[name]} onChange={(share) => change({ [name]: share })} />
        </PropertyRow>
      ))}
      {(['colorBySide', 'showPOC', 'showValueArea'] as const).map((name) => (
        <PropertySwitch
          key={name}
          label={labelOf(name)}
          isOn={params[name]}
          onChange={(isOn) => change({ [name]: isOn })}
        />
      ))}
      {params.showValueArea && (
        <PropertyRow label={t('chartUi.drawing.line')}>
          <ColorField
            label={t('chartUi.drawing.lineColor')}
            value={params.valueAreaLineColor}
            onChange={(valueAreaLineColor) => change({ valueAreaLineColor })}
          />
          <LineWidthMenu
            value={params.valueAreaLineWidth}
            onChange={(valueAreaLineWidth) => change({ valueAreaLineWidth })}
          />
          <LineStyleMenu
            value={params.valueAreaLineStyle}
            choices={['solid', 'dashed']}
            onChange={(valueAreaLineStyle) => change({ valueAreaLineStyle })}
          />
        </PropertyRow>
      )}
    </>
  )
}
