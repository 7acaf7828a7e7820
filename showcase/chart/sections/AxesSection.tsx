/*
 * Controls the grid, labels, crosshair, price line and countdown, and feeds the chart made-up
 * levels and turnover rows. Most controls hand their value straight to a setter. The countdown
 * goes through React state instead, because it needs a timer that stops when it is switched off or
 * the section goes away. Levels are worked out from the price range at the moment they are
 * applied, so they keep their prices when the view moves later.
 */
import { useEffect, useState } from 'react'
import type { ChartController } from '#chart/engine/ChartController.ts'
import type { DailyBasicRow } from '#chart/engine/crosshair/dailyBasic.ts'
import type { SupportResistanceLine } from '#chart/engine/price-line/levels/SupportResistanceLine.ts'
import { dateKeyOfDay, DAY_MS, SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { Choice, Section, Toggle, type SectionProps } from '#showcase/chart/controls/controls.tsx'

/**
 * Counted in calendar days, weekends included.
 */
const DAILY_ROWS = 1000

/** Each level comes with its height in the visible range, counted from the bottom. */
const LEVELS: [number, Omit<SupportResistanceLine, 'price'>][] = [
  [0.12, { type: 'support', tier: 'C' }],
  [0.25, { type: 'support', tier: 'B', touches: 2 }],
  [0.42, { type: 'support', tier: 'A', touches: 5, nearCurrent: true, isConfluence: true, strength: 90 }],
  [0.6, { type: 'resistance', isRoleReversed: true, label: 'R → S' }],
  [0.75, { type: 'resistance', tier: 'A', touches: 3 }],
  [0.88, { type: 'resistance', tier: 'A', isDimmed: true }],
]

export function AxesSection({ chart }: SectionProps) {
  const [isCounting, setCounting] = useState(false)
  // The timer's stop function is the effect's cleanup, so a new chart or a switch to off ends the
  // old timer before anything else starts.
  useEffect(() => {
    chart.setHideBarCountdown(!isCounting)
    return isCounting ? renderEverySecond(chart) : undefined
  }, [chart, isCounting])

  const setBlind = (active: boolean) => {
    // The anchor is the 20th bar from the end, or null while fewer than 20 bars are loaded.
    const anchorTime = chart.getViewport().getAllCandles().time.at(-20) ?? null
    chart.setTrainingBlindState({ active, questionNo: 7, anchorTime, symbolCode: null })
  }
  return (
    <Section title="Axes and crosshair">
      <Toggle name="grid" label="Grid" initial apply={chart.setShowGrid} />
      <Choice
        name="interval"
        label="Bars between lines"
        options={['auto', '5', '20', '60']}
        apply={(bars) => chart.setGridInterval(bars === 'auto' ? 'auto' : 'fixed', Number(bars) || 20)}
      />
      <Toggle name="labels" label="Axis labels" initial apply={chart.setShowLabels} />
      <Toggle name="crosshair" label="Crosshair" initial apply={chart.setShowCrosshair} />
      <Toggle name="info" label="Information panel" initial apply={chart.setShowCrosshairInfoPanel} />
      <Toggle name="daily" label="Turnover rates" apply={(on) => chart.setDailyBasicSeries(on ? dailyRows() : null)} />
      <Toggle name="line" label="Price line" initial apply={chart.setShowCurrentPriceLine} />
      <Toggle name="follow" label="Line follows the view" apply={chart.setPriceLineFollowsView} />
      <Toggle name="countdown" label="Countdown" initial apply={setCounting} />
      <Toggle
        name="levels"
        label="Support and resistance"
        apply={(on) => chart.setSupportResistanceLines(on ? levelsInView(chart) : [])}
      />
      <Toggle name="blind" label="Blind training" apply={setBlind} />
    </Section>
  )
}

/** Just after each whole second, when the countdown's text changes. */
function renderEverySecond(chart: ChartController): () => void {
  let timer: ReturnType<typeof setTimeout>
  const tick = () => {
    chart.render()
    // The wait is measured afresh on each tick, so delays do not add up. At 250 ms past a second
    // it is 1000 - 250 + 1 = 751 ms, which lands 1 ms into the next second.
    timer = setTimeout(tick, SECOND_MS - (Date.now() % SECOND_MS) + 1)
  }
  tick()
  return () => clearTimeout(timer)
}

function levelsInView(chart: ChartController): SupportResistanceLine[] {
  const { minPrice, maxPrice } = chart.getViewport().getRange()
  const range = maxPrice - minPrice
  return LEVELS.map(([share, level]) => {
    // With a view from 100 to 160 the range is 60: a share of 0.25 gives 115, in a band from 114
    // to 116.
    const price = minPrice + share * range
    return { ...level, price, priceMin: price - range / 60, priceMax: price + range / 60 }
  })
}

function dailyRows(): DailyBasicRow[] {
  // Days are counted in UTC and rounded up, so the newest row is dated a day ahead during a UTC
  // day. Rows run backwards from there, and the remainders of their age make the values vary in a
  // repeating pattern.
  const tomorrow = Math.ceil(Date.now() / DAY_MS)
  return Array.from({ length: DAILY_ROWS }, (_, age) => ({
    tradeDate: dateKeyOfDay(tomorrow - age),
    turnoverRate: 0.4 + (age % 17) / 7,
    volumeRatio: 0.6 + (age % 11) / 9,
  }))
}
