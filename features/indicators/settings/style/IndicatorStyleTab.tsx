/*
 * Draws the style tab of an indicator's settings: one block for each row, with just the controls
 * that the row lists. The tab keeps no state of its own. Current looks come in through lineStyles,
 * and an edit goes out through updateLineStyle as a patch with the single property that changed,
 * together with the row's index. Stroke draws both the preview of the line and the icons on the
 * buttons.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Checkbox } from '#app/kit/form/choice/Checkbox.tsx'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { ColorField } from '#app/kit/form/value/ColorField.tsx'
import type { IndicatorLineStyle } from '#packages/core/indicators/IndicatorConfig.ts'
import type { LineStyleEntry } from './lineStyles.ts'
import type { StyleRow } from './styleRows.ts'
import './IndicatorStyleTab.css'

/**
 * Two rows of ten, flattened into the single list that the colour field takes as presets.
 */
export const INDICATOR_COLOR_PALETTE = [
  ['#5b5ef4', '#e91e63', '#ff9800', '#9c27b0', '#00bcd4', '#4caf50', '#ff5722', '#795548', '#607d8b', '#f5a623'],
  ['#089981', '#ee6570', '#5b5ef4', '#42a5f5', '#66bb6a', '#ffffff', '#b2b5be', '#787b86', '#3d3934', '#0f0f0f'],
].flat()

/**
 * The segmented control works with strings, so widths are converted on the way in and back to
 * numbers on change. A stored width outside this list, such as 1.5, matches no button.
 */
const LINE_WIDTHS = [1, 2, 3, 4]
/**
 * The order of the keys is the order of the buttons. An entry without a dash draws an unbroken
 * line; "6 3" means six units drawn and three left out.
 */
const LINE_STYLES: Record<IndicatorLineStyle, { dash?: string; labelKey: string }> = {
  solid: { labelKey: 'chartUi.drawing.solid' },
  dashed: { dash: '6 3', labelKey: 'chartUi.drawing.dashed' },
  dotted: { dash: '2 2', labelKey: 'chartUi.drawing.dotted' },
}

interface IndicatorStyleTabProps {
  /**
   * A row's index points into lineStyles and need not be its position here, so lineStyles must
   * have an entry at each index used.
   */
  rows: readonly StyleRow[]
  /** The styles by row index, with the colours that the chart really draws. */
  lineStyles: readonly LineStyleEntry[]
  /**
   * The patch should hold only what changed: withLineStyle writes a list for each key that is
   * present, and an extra color key would pin colours that were the catalogue's.
   */
  updateLineStyle: (index: number, patch: Partial<LineStyleEntry>) => void
}

/**
 * Without rows there is nothing to edit, and a note says so instead.
 */
export function IndicatorStyleTab({ rows, lineStyles, updateLineStyle }: IndicatorStyleTabProps) {
  const { t } = useI18n()
  if (rows.length === 0) return <p className="indicator-settings__note">{t('chartUi.indicator.styleFixed')}</p>
  return rows.map((row) => (
    <LineBlock
      key={row.index}
      row={row}
      line={lineStyles[row.index]!}
      onChange={(patch) => updateLineStyle(row.index, patch)}
    />
  ))
}

interface LineBlockProps {
  row: StyleRow
  line: LineStyleEntry
  onChange: (patch: Partial<LineStyleEntry>) => void
}

function LineBlock({ row: { label, controls }, line, onChange }: LineBlockProps) {
  const { t } = useI18n()
  // Also decides the preview: a line whose colour can't be edited is previewed in the text colour.
  const hasColor = controls.includes('color')
  return (
    <div className="indicator-line" role="group" aria-label={label}>
      <div className="indicator-line__name">
        {controls.includes('visible') ? (
          <Checkbox
            label={label}
            checked={line.visible}
            onChange={(event) => onChange({ visible: event.target.checked })}
          />
        ) : (
          label
        )}
      </div>
      {hasColor && (
        <ColorField
          label={t('chartUi.indicator.pickColorAria', { color: line.color })}
          value={line.color}
          presets={INDICATOR_COLOR_PALETTE}
          onChange={(color) => onChange({ color })}
        />
      )}
      {controls.includes('lineWidth') && (
        <div className="indicator-line__stroke">
          <Stroke length={40} color={hasColor ? line.color : undefined} width={line.lineWidth} style={line.lineStyle} />
          <Segmented
            size="sm"
            aria-label={t('chartUi.drawing.lineStyle')}
            value={line.lineStyle}
            onChange={(lineStyle) => onChange({ lineStyle })}
            options={(Object.keys(LINE_STYLES) as IndicatorLineStyle[]).map((value) => ({
              value,
              label: null,
              icon: <Stroke style={value} />,
              title: t(LINE_STYLES[value].labelKey),
            }))}
          />
          <Segmented
            size="sm"
            aria-label={t('chartUi.drawing.lineWidth')}
            value={String(line.lineWidth)}
            onChange={(width) => onChange({ lineWidth: Number(width) })}
            options={LINE_WIDTHS.map((width) => ({
              value: String(width),
              label: null,
              icon: <Stroke width={width} />,
              title: t('chartUi.indicator.lineWidthAria', { width }),
            }))}
          />
        </div>
      )}
    </div>
  )
}

interface StrokeProps {
  length?: number
  color?: string
  width?: number
  style?: IndicatorLineStyle
}

/**
 * The defaults suit the button icons, which vary one property and leave the rest plain. An
 * undefined colour falls back to currentColor.
 */
function Stroke({ length = 15, color = 'currentColor', width = 1, style = 'solid' }: StrokeProps) {
  // An odd width lies on whole pixels only at a half.
  const y = 8 + (Math.round(width) % 2) / 2
  // A width of 3 is centred at 8.5 and covers 7 to 10, while a width of 2 is centred at 8 and
  // covers 7 to 9.
  return (
    <svg width={length} height={16} aria-hidden>
      <line x2={length} y1={y} y2={y} stroke={color} strokeWidth={width} strokeDasharray={LINE_STYLES[style]?.dash} />
    </svg>
  )
}
