// The sections that say how a drawing looks, and where it lies.
import { useI18n } from '#app/i18n/useI18n.ts'
import { Select } from '#app/kit/form/field/Select.tsx'
import { Textarea } from '#app/kit/form/field/Textarea.tsx'
import { DRAWING_LINE_STYLES, type DrawingStyle } from '#chart/drawings/model/DrawingStyle.ts'
import { lineFieldsOf } from '#chart/drawings/style/drawingColor.ts'
import {
  NumberField,
  PropertyRow,
  QuickMenu,
  restyle,
  ShareSlider,
  StyleColor,
  StyleSwitch,
  withValue,
  type SectionProps,
} from './controls.tsx'

/**
 * Only the usual offers; withValue adds a stored width that is not among them.
 */
const LINE_WIDTHS = [1, 2, 3, 4]
const FONT_SIZES = [10, 11, 12, 14, 16, 20, 24, 32]
/**
 * Fitted to the sample's 16 px. Dashes of 4 with gaps of 2 cover 0–4, 6–10 and 12–16, so the line
 * ends on a full dash. Dots start every 3.6 px, the last at 14.4, and it ends at 15.9. Undefined
 * leaves the attribute out, which gives a solid line.
 */
const SAMPLE_DASHES = { solid: undefined, dashed: '4 2', dotted: '1.5 2.1' }
/**
 * Caps the sample and not the drawing: a width of 12 looks like 8 in the menu, but is still named
 * and stored as 12.
 */
const MAX_SAMPLE_WIDTH_PX = 8

/**
 * Returns the controls without a row around them; LineSection adds the labelled row. The font
 * colour depends on the type and the other controls on lineFieldsOf, so a text drawing gets its
 * colour here even if it has no line fields.
 */
export function LineTools(section: SectionProps) {
  const { t } = useI18n()
  const { style, type } = section.drawing
  const fields = lineFieldsOf(section.drawing)
  return (
    <>
      {type === 'text' && <StyleColor {...section} field="fontColor" label={t('chartUi.drawing.fontColor')} />}
      {fields.includes('lineColor') && (
        <StyleColor {...section} field="lineColor" label={t('chartUi.drawing.lineColor')} />
      )}
      {fields.includes('lineWidth') && (
        <LineWidthMenu value={style.lineWidth} onChange={(lineWidth) => restyle(section, { lineWidth })} />
      )}
      {fields.includes('lineStyle') && (
        <LineStyleMenu
          value={style.lineStyle}
          choices={DRAWING_LINE_STYLES}
          onChange={(lineStyle) => restyle(section, { lineStyle })}
        />
      )}
    </>
  )
}

/**
 * Takes a plain value and callback instead of a drawing, so it can be used for widths that are not
 * the drawing's line width.
 */
export function LineWidthMenu({ value, onChange }: { value: number; onChange: (width: number) => void }) {
  const { t } = useI18n()
  return (
    <QuickMenu
      label={t('chartUi.drawing.lineWidth')}
      value={value}
      choices={withValue(LINE_WIDTHS, value)}
      nameOf={(width) => `${width} px`}
      sampleOf={(width) => <LineSample lineWidth={width} />}
      onChange={onChange}
    />
  )
}

/**
 * The type parameter lets a caller offer only some of the styles and get exactly those back in
 * onChange. The label's key is built from the style's name, so a new style needs a translation as
 * well as an entry in SAMPLE_DASHES.
 */
export function LineStyleMenu<Style extends DrawingStyle['lineStyle']>(menu: {
  value: Style
  choices: readonly Style[]
  onChange: (style: Style) => void
}) {
  const { t } = useI18n()
  return (
    <QuickMenu
      {...menu}
      label={t('chartUi.drawing.lineStyle')}
      nameOf={(style) => t(`chartUi.drawing.${style}`)}
      sampleOf={(style) => <StyleSample lineStyle={style} />}
    />
  )
}

export function LineSection(section: SectionProps) {
  const { t } = useI18n()
  return (
    <PropertyRow label={t('chartUi.drawing.line')}>
      <LineTools {...section} />
    </PropertyRow>
  )
}

/**
 * An unset opacity shows as 0%. Moving the slider writes the opacity alone, and choosing a colour
 * leaves the opacity as it is.
 */
export function FillSection(section: SectionProps) {
  const { t } = useI18n()
  return (
    <PropertyRow label={t('chartUi.drawing.fill')}>
      <ShareSlider
        label={t('chartUi.drawing.fillOpacity')}
        share={section.drawing.style.fillOpacity ?? 0}
        onChange={(fillOpacity) => restyle(section, { fillOpacity })}
      />
      <StyleColor {...section} field="fillColor" label={t('chartUi.drawing.fillColor')} />
    </PropertyRow>
  )
}

/**
 * A volume profile region gets only the switch for the right side.
 */
export function ExtendSection(section: SectionProps) {
  const { t } = useI18n()
  return (
    <>
      {section.drawing.type !== 'volumeProfileRegion' && (
        <StyleSwitch {...section} field="extendLeft" label={t('chartUi.drawing.extendLeft')} />
      )}
      <StyleSwitch {...section} field="extendRight" label={t('chartUi.drawing.extendRight')} />
    </>
  )
}

/**
 * The text is written to the drawing with every keystroke, unlike the numbers, which wait for
 * Enter or blur. The section expects a drawing with a text, and the section table shows it only
 * for those.
 */
export function TextSection(section: SectionProps) {
  const { t } = useI18n()
  const { editor, drawing } = section
  // The 12 is only shown; the style gets a size once one is chosen. A stored 13 would be listed
  // between 12 and 14.
  const { fontSize = 12 } = drawing.style
  return (
    <>
      <PropertyRow label={t('chartUi.drawing.text')}>
        <Select
          aria-label={t('chartUi.drawing.fontSize')}
          value={fontSize}
          options={withValue(FONT_SIZES, fontSize).map((size) => ({ value: size, label: String(size) }))}
          onChange={(event) => restyle(section, { fontSize: Number(event.target.value) })}
        />
        {drawing.type !== 'noteText' && (
          <StyleColor {...section} field="fontColor" label={t('chartUi.drawing.fontColor')} />
        )}
      </PropertyRow>
      <Textarea
        aria-label={t('chartUi.inlineTextEditor.aria')}
        rows={2}
        fullWidth
        value={drawing.text}
        onChange={(event) => editor.manager.updateTextById(drawing.id, event.target.value)}
      />
    </>
  )
}

/**
 * One row for each point, with its price and its bar. The stored point holds a time, so the
 * manager translates it into a bar index for display and takes a typed index back.
 */
export function CoordinatesSection({ editor: { manager }, drawing }: SectionProps) {
  const { t } = useI18n()
  // A computed price that isn't null stands in for the price of every point and disables the price
  // fields, as a typed one would not be what is shown. The bar fields then stay editable unless
  // the drawing is locked.
  const { id, points, locked, scene, computedPrice } = drawing
  return (
    <div className="drawing-properties__points">
      <span />
      <span>{t('chartUi.drawing.price')}</span>
      <span>{t('chartUi.drawing.bar')}</span>
      {points.map(({ time, price }, index) => {
        // Points are counted from 1 for the reader, while the manager gets the index from 0.
        const point = t('chartUi.drawing.point', { number: index + 1 })
        return (
          <div key={index} role="group" aria-label={point}>
            <span>{point}</span>
            <NumberField
              label={t('chartUi.drawing.price')}
              value={computedPrice ?? price}
              decimals={scene.chart.priceDecimals}
              disabled={locked || computedPrice !== null}
              onCommit={(typed) => manager.updatePointPriceById(id, index, typed)}
            />
            <NumberField
              label={t('chartUi.drawing.bar')}
              value={manager.getBarIndexForTime(time)}
              disabled={locked}
              onCommit={(typed) => manager.updatePointBarIndexById(id, index, typed)}
            />
          </div>
        )
      })}
    </div>
  )
}

/**
 * An odd width is centred on half a pixel so that its edges fall on whole ones: 1 px at 8.5 covers
 * 8 to 9. An even width needs a whole centre: 2 px at 8 covers 7 to 9. Otherwise the edges would
 * blur.
 */
function LineSample({ lineWidth }: Pick<DrawingStyle, 'lineWidth'>) {
  return (
    <svg width={16} height={16} stroke="currentColor" aria-hidden>
      <path d={`M0 ${lineWidth % 2 ? 8.5 : 8}h16`} strokeWidth={Math.min(lineWidth, MAX_SAMPLE_WIDTH_PX)} />
    </svg>
  )
}

/** Three strokes, so that the sample of a solid line is not taken for that of a width. */
function StyleSample({ lineStyle }: Pick<DrawingStyle, 'lineStyle'>) {
  // Each stroke has the default width of 1, so centres at 4.5, 8.5 and 12.5 fill exactly one row
  // of pixels each.
  return (
    <svg width={16} height={16} stroke="currentColor" aria-hidden>
      <path d="M0 4.5h16M0 8.5h16M0 12.5h16" strokeDasharray={SAMPLE_DASHES[lineStyle]} />
    </svg>
  )
}
