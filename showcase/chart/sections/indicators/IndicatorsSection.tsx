import { useEffect, useEffectEvent, useState } from 'react'
import { createPortal } from 'react-dom'
import { AVAILABLE_INDICATORS, type IndicatorCategory } from '#packages/core/indicators/indicatorMeta.ts'
import { Section, Select, type SectionProps } from '#showcase/chart/controls/controls.tsx'
import { readSetting, useChoice, writeSetting } from '#showcase/chart/controls/useSetting.ts'
import { COMPUTE_PLACES, IndicatorFeed } from './IndicatorFeed.ts'
import { InstanceControls } from './InstanceControls.tsx'
import { InstanceReadout } from './InstanceReadout.tsx'
import { instanceFromQuery, readList } from './instanceFromQuery.ts'
import './IndicatorsSection.css'

const CATEGORY_TITLES: Record<IndicatorCategory, string> = { overlay: 'On the price pane', sub: 'In a panel' }

const chosenTypes = () => [...new Set(readList('indicators'))]
const readInstances = () => chosenTypes().map(instanceFromQuery)

/** The query is the state: `indicators=BOLL,MACD`, and for each of them what `instanceFromQuery` reads. */
export function IndicatorsSection({ chart }: SectionProps) {
  const place = useChoice('compute', COMPUTE_PLACES)
  const [configs, setConfigs] = useState(readInstances)
  const [shownConfigs, setShownConfigs] = useState<typeof configs>()
  const [latestResults] = useState(() => new Map())

  function change(name: string, value: string) {
    writeSetting(name, value || null)
    setConfigs(readInstances())
  }
  function toggle(type: string) {
    const types = new Set(chosenTypes())
    if (!types.delete(type)) types.add(type)
    change('indicators', [...types].join())
  }
  const remove = useEffectEvent(toggle)
  const toggleVisibility = useEffectEvent((type: string) =>
    change(`${type}.visible`, readSetting(`${type}.visible`) === 'off' ? '' : 'off'),
  )

  useEffect(() => {
    Object.assign(chart.getContext().host, {
      onRemoveIndicator: (type: string) => chosenTypes().includes(type) && remove(type),
      onToggleIndicatorVisibility: (type: string) => toggleVisibility(type),
    })
  }, [chart])
  useEffect(() => {
    const feed = new IndicatorFeed(chart, latestResults, {
      configs,
      place: place.value,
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
