/*
 * Chooses the chart type and shows the options that belong to it. The type is kept in React state
 * as well as sent to the chart, because the state decides which entry of `OPTIONS` is mounted.
 * Each option then goes to the setter of its own type, with the text of the choice turned into a
 * number or a mode.
 */
import { useState, type ReactNode } from 'react'
import { CHART_TYPES, type ChartType } from '#packages/core/chart/ChartSettings.ts'
import { Choice, Section, Toggle, type SectionProps } from '#showcase/chart/controls/controls.tsx'

/** "auto" leaves the size to the bars. */
const SIZES = ['auto', '0.000001', '0.5', '2', '10', '50']
const COUNTS = ['3', '1', '2', '5']

export function TypeSection({ chart }: SectionProps) {
  const [type, setType] = useState<ChartType>('candle')
  const chooseType = (chosen: ChartType) => {
    setType(chosen)
    chart.setChartType(chosen)
  }
  // Undefined for a type without options, in which case the type choice stands alone.
  const Options = OPTIONS[type]

  return (
    <Section title="Chart type">
      <Choice name="type" label="Type" options={CHART_TYPES} apply={chooseType} />
      {Options && <Options key={type} chart={chart} />}
    </Section>
  )
}

/**
 * Each entry is a component of its own, so a change of type unmounts the old controls and mounts
 * new ones.
 */
const OPTIONS: Partial<Record<ChartType, (props: SectionProps) => ReactNode>> = {
  // Each control sends just the fields it governs. A size of '0.5' becomes mode 'fixed' with 0.5,
  // while 'auto' becomes mode 'atr', where the size is NaN.
  renko: ({ chart }) => (
    <>
      <Choice
        name="box"
        label="Brick size"
        options={SIZES}
        apply={(size) => chart.setRenkoOptions({ mode: size === 'auto' ? 'atr' : 'fixed', fixedSize: Number(size) })}
      />
      <Toggle name="wicks" label="Wicks" apply={(showWicks) => chart.setRenkoOptions({ showWicks })} />
      <Toggle
        name="oneStepBack"
        label="One box reverses"
        apply={(oneStepBack) => chart.setRenkoOptions({ oneStepBack })}
      />
    </>
  ),
  range: ({ chart }) => (
    <Choice
      name="box"
      label="Range"
      options={SIZES}
      apply={(size) => chart.setRangeOptions({ mode: size === 'auto' ? 'atr' : 'fixed', rangeSize: Number(size) })}
    />
  ),
  line_break: ({ chart }) => (
    <Choice
      name="lines"
      label="Lines to break"
      options={COUNTS}
      apply={(count) => chart.setLineBreakOptions({ count: Number(count) })}
    />
  ),
  kagi: ({ chart }) => (
    <Choice
      name="reversalPercent"
      label="Reversal in %"
      options={['1', '0.1', '0.3', '4']}
      apply={(percent) => chart.setKagiOptions({ reversalPercent: Number(percent) })}
    />
  ),
  // Automatic sizing is a flag here, not a mode as it is for renko and range.
  point_figure: ({ chart }) => (
    <>
      <Choice
        name="box"
        label="Box size"
        options={SIZES}
        apply={(size) => chart.setPointFigureConfig({ autoBoxSize: size === 'auto', boxSize: Number(size) })}
      />
      <Choice
        name="reversalBoxes"
        label="Boxes to reverse"
        options={COUNTS}
        apply={(count) => chart.setPointFigureConfig({ reversalBoxes: Number(count) })}
      />
    </>
  ),
  // The close is read when the choice is applied and does not follow later bars. Without bars it
  // is undefined.
  baseline: ({ chart }) => (
    <Choice
      name="baseline"
      label="Baseline"
      options={['auto', 'last close']}
      apply={(mode) =>
        chart.setBaselineOptions({
          mode: mode === 'auto' ? 'auto' : 'custom',
          price: chart.getViewport().getAllCandles().last?.close,
        })
      }
    />
  ),
}
