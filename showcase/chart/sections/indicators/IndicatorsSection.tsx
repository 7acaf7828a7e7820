/*
 * Lets the user choose indicators and adjust them, with the query as the store: each change writes
 * a setting and then builds all the instances again from it. A new list makes the effect dispose
 * of the old feed and start another, which draws from the same results map. Removing or hiding an
 * indicator on the chart itself arrives through host callbacks and takes the same path. The
 * overlays' values are polled from the chart and shown in a portal on the page's body.
 */
import { indicatorPanelTitle } from '#chart/indicators/catalogue/indicatorNames.ts'
import { useEffect, useEffectEvent, useState } from 'react'
import { createPortal } from 'react-dom'
import type { LegendValueItem } from '#chart/engine/legend/readouts/indicatorReadoutItems.ts'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import { AVAILABLE_INDICATORS, type IndicatorCategory } from '#packages/core/indicators/indicatorMeta.ts'
import { Section, Select, type SectionProps } from '#showcase/chart/controls/controls.tsx'
import { readSetting, useChoice, writeSetting } from '#showcase/chart/controls/useSetting.ts'
import { COMPUTE_PLACES, IndicatorFeed } from './IndicatorFeed.ts'
import { InstanceControls } from './InstanceControls.tsx'
import './IndicatorsSection.css'

const REFRESH_INTERVAL_MS = 100

const CATEGORY_TITLES: Record<IndicatorCategory, string> = { overlay: 'On the price pane', sub: 'In a panel' }

/**
 * The set drops repeats: `MACD,MACD` gives one instance. Two would share a React key and a place
 * in the results map, which both go by type.
 */
const chosenTypes = () => [...new Set(readList('indicators'))]
const readInstances = () => chosenTypes().map(instanceFromQuery)

/** The query is the state: `indicators=BOLL,MACD`, and for each of them what `instanceFromQuery` reads. */
export function IndicatorsSection({ chart }: SectionProps) {
  const place = useChoice('compute', COMPUTE_PLACES)
  const [configs, setConfigs] = useState(readInstances)
  // The list whose results the chart shows. It is compared with `configs` by identity, so the
  // controls stay busy until a feed reports on exactly the current list.
  const [shownConfigs, setShownConfigs] = useState<typeof configs>()
  // Held in state to stay the same map on each render. A new one would restart the feed, since the
  // effect depends on it.
  const [latestResults] = useState(() => new Map())

  function change(name: string, value: string) {
    // Must come before `readInstances`, which reads the query back. An empty value goes out as
    // null, so that the default applies again.
    writeSetting(name, value || null)
    setConfigs(readInstances())
  }
  function toggle(type: string) {
    const types = new Set(chosenTypes())
    // `delete` tells whether the type was there. With `BOLL,MACD`, toggling BOLL leaves `MACD`,
    // and toggling RSI gives `BOLL,MACD,RSI`.
    if (!types.delete(type)) types.add(type)
    change('indicators', [...types].join())
  }
  // Effect events let the host callbacks be installed once for a chart and still run the functions
  // of the latest render.
  const remove = useEffectEvent(toggle)
  const toggleVisibility = useEffectEvent((type: string) =>
    change(`${type}.visible`, readSetting(`${type}.visible`) === 'off' ? '' : 'off'),
  )

  useEffect(() => {
    Object.assign(chart.getContext().host, {
      // Types outside the list are ignored, because `toggle` would add them.
      onRemoveIndicator: (type: string) => chosenTypes().includes(type) && remove(type),
      onToggleIndicatorVisibility: (type: string) => toggleVisibility(type),
    })
  }, [chart])
  useEffect(() => {
    const feed = new IndicatorFeed(chart, latestResults, {
      configs,
      place: place.value,
      // Holds the list this feed was made with, so a feed can't mark a later list as shown.
      onResults: () => setShownConfigs(configs),
    })
    return () => feed.dispose()
  }, [chart, latestResults, configs, place.value])

  return (
    <Section title="Indicators">
      <Select label="Computed in" choice={place} />
      {Object.entries(CATEGORY_TITLES).map(([category, title]) => (
        <div key={category} className="indicator-catalogue" role="group" aria-label={title}>
          <h3>{title}</h3>
          {AVAILABLE_INDICATORS.filter((entry) => entry.category === category).map(({ type, name }) => (
            <button
              key={type}
              type="button"
              title={name}
              aria-pressed={configs.some((config) => config.type === type)}
              onClick={() => toggle(type)}
            >
              {type}
            </button>
          ))}
        </div>
      ))}
      <div className="indicator-instances" aria-busy={shownConfigs !== configs}>
        {configs.map((config) => (
          <InstanceControls
            key={config.type}
            config={config}
            onChange={(name, value) => change(`${config.type}.${name}`, value)}
          />
        ))}
      </div>
      {createPortal(
        <div className="indicator-legend" role="status" aria-label="Legend">
          {configs.map(
            ({ type, panelId }) => panelId === 'main' && <InstanceReadout key={type} chart={chart} type={type} />,
          )}
        </div>,
        document.body,
      )}
    </Section>
  )
}

/** The indicator's values at the pointer. The canvas shows them for panels only; for overlays that is the host's job. */
function InstanceReadout({ chart, type }: SectionProps & { type: string }) {
  const [values, setValues] = useState<readonly LegendValueItem[]>([])
  useEffect(() => {
    // Without a matching item the list is empty, and the readout shows the title alone.
    const read = () => chart.getIndicatorLegendSnapshot().items.find(({ id }) => id === `builtin_${type}`)?.values ?? []
    const timer = setInterval(() => setValues(read()), REFRESH_INTERVAL_MS)
    return () => clearInterval(timer)
  }, [chart, type])

  // MA5 and MA10 say what they are, and the only line of an indicator needs no name of its own.
  const labelsNameIt = values.length > 1 && values.every(({ label }) => label.startsWith(type))
  // Hides a label that equals the type, and a lone label made only of letters. A lone `MA5` has a
  // digit and stays.
  const needsLabel = (label: string) => label !== type && (values.length > 1 || !/^[a-z]+$/i.test(label))
  return (
    <div className="indicator-readout">
      {!labelsNameIt && indicatorPanelTitle(type)}
      {values.map(({ key, label, displayValue, color }) => (
        <span key={key}>
          {needsLabel(label) && label} <b style={{ color }}>{displayValue}</b>
        </span>
      ))}
    </div>
  )
}

/** A setting that is a list with commas. */
function readList(name: string): string[] {
  // Empty pieces go, so `5,,20` has two entries; a missing setting gives an empty list.
  return readSetting(name)?.split(',').filter(Boolean) ?? []
}

/**
 * The default instance, changed by the settings that start with its type: each parameter (`BOLL.period=30`,
 * `MA.periods=5,20`), `colors`, `widths`, `hiddenLines` (positions), and `visible=off`.
 */
function instanceFromQuery(type: string): IndicatorConfig {
  const config = createIndicatorInstance(type, { visible: readSetting(`${type}.visible`) !== 'off' })
  const { params, style } = config
  // Pieces that aren't finite numbers are dropped: `5,x,20` gives 5 and 20.
  const numbers = (name: string) => readList(`${type}.${name}`).map(Number).filter(Number.isFinite)
  for (const [key, value] of Object.entries(params)) {
    const asked = numbers(key)
    // The default's shape decides: a list takes all the numbers, a single value only the first, so
    // `BOLL.period=30,40` gives 30. With no usable number the default stays.
    if (asked.length > 0) params[key] = Array.isArray(value) ? asked : asked[0]!
  }
  // Splitting at every comma would break rgba() colours.
  const colors = readSetting(`${type}.colors`)?.split(/,(?![^(]*\))/)
  const widths = numbers('widths')
  const hiddenLines = numbers('hiddenLines')
  if (colors) style.colors = colors
  if (widths.length > 0) style.lineWidths = widths
  // Comes after the colours are set, because it makes one flag per colour: `hiddenLines=1` with
  // three colours gives true, false, true.
  if (hiddenLines.length > 0) style.lineVisibility = style.colors.map((_, line) => !hiddenLines.includes(line))
  return config
}
