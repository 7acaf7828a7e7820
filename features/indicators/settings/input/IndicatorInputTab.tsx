/*
 * Builds the input tab: presets, a row for each described parameter, risk tiers where the type has
 * them, the raw parameters and the data source. The catalogue entry decides which rows appear, so
 * a parameter described there gets its row without a change here. Parameter edits leave through
 * setParams as a complete object, never as a single key, while the data source has a callback of
 * its own. Apart from whether the advanced rows are open, the tab's own component holds no state.
 */
import { ChevronDown, ChevronUp } from 'lucide-react'
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { Select } from '#app/kit/form/field/Select.tsx'
import { localizedIndicatorName } from '#chart/indicators/catalogue/indicatorNames.ts'
import {
  applyRiskProfile,
  detectRiskProfile,
  hasRiskProfiles,
  RISK_TIERS,
  riskProfileLabel,
} from '#features/indicators/optimizer/riskProfiles.ts'
import type { IndicatorConfig, IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import {
  getIndicatorMeta,
  type IndicatorMeta,
  type IndicatorParamMeta,
} from '#packages/core/indicators/indicatorMeta.ts'
import { PRICE_SOURCES, type PriceSourceName } from '#packages/core/indicators/priceSources.ts'
import { NumberRow, PeriodListRow } from './paramRows.tsx'
import { isComputedFrom, usedSourceOf } from './paramRules.ts'
import { PresetChips } from './PresetChips.tsx'
import { RawParams } from './RawParams.tsx'
import './IndicatorInputTab.css'

/**
 * The Record type makes the compiler demand a label for each price source. An entry with a code is
 * shown as the code with the wording in brackets after it, one without a code as the wording
 * alone.
 */
const SOURCE_LABELS: Record<PriceSourceName, { key: string; code?: string }> = {
  close: { key: 'chartUi.indicator.sourceClose' },
  open: { key: 'chartUi.indicator.sourceOpen' },
  high: { key: 'chartUi.indicator.sourceHigh' },
  low: { key: 'chartUi.indicator.sourceLow' },
  hl2: { key: 'chartUi.indicator.sourceHl2', code: 'HL2' },
  hlc3: { key: 'chartUi.indicator.sourceHlc3', code: 'HLC3' },
  ohlc4: { key: 'chartUi.indicator.sourceOhlc4', code: 'OHLC4' },
}

interface SourceProps {
  indicator: IndicatorConfig
  /** The indicators that the chart computes on its timeframe. */
  activeIndicators: readonly IndicatorConfig[]
  /**
   * Receives a price source name or an indicator type, since both kinds are options of the same
   * select.
   */
  handleSourceChange: (source: string) => void
}

interface IndicatorInputTabProps extends SourceProps {
  entry: IndicatorMeta
  params: IndicatorParams
  setParams: (params: IndicatorParams) => void
  /**
   * Used by the period lists alone, which warn when a period is longer than the bars at hand.
   */
  availableBars: number
}

export function IndicatorInputTab(props: IndicatorInputTabProps) {
  const { entry, params, setParams, availableBars } = props
  const { t } = useI18n()
  const [showsAdvanced, setShowsAdvanced] = useState(false)
  // Computed even while the rows are hidden, because the button that opens them shows their number
  // and is left out when there are none.
  const advanced = entry.paramsMeta.filter((meta) => meta.advanced)
  const { type } = entry

  // The shape of the value, not the metadata, picks the row: an array gives the list of periods, a
  // number the row with the slider. The assertion on the default relies on the catalogue having
  // one for each parameter that it describes.
  function rowOf(meta: IndicatorParamMeta) {
    // The calculators take the default for a missing parameter, so the row shows that.
    const value = params[meta.key] ?? entry.defaultParams[meta.key]!
    // The other keys are copied along, because setParams takes the whole object. If the row was
    // showing a default for a missing key, the first edit writes that key into the parameters.
    const onChange = (next: number | number[]) => setParams({ ...params, [meta.key]: next })
    if (Array.isArray(value)) return <PeriodListRow key={meta.key} {...{ meta, value, onChange, availableBars }} />
    return <NumberRow key={meta.key} {...{ meta, value, onChange }} />
  }

  return (
    <>
      {entry.paramsMeta.length > 0 && <PresetChips {...{ entry, params, setParams }} />}
      {entry.paramsMeta.filter((meta) => !meta.advanced).map(rowOf)}
      {showsAdvanced && <h3 className="indicator-settings__divider">{t('chartUi.indicator.advancedParams')}</h3>}
      {showsAdvanced && advanced.map(rowOf)}
      {advanced.length > 0 && (
        <Button
          size="sm"
          variant="ghost"
          className="indicator-settings__more"
          iconRight={<Icon icon={showsAdvanced ? ChevronUp : ChevronDown} size="sm" />}
          onClick={() => setShowsAdvanced(!showsAdvanced)}
        >
          {showsAdvanced
            ? t('chartUi.indicator.collapseAdvancedParams')
            : t('chartUi.indicator.showAdvancedParams', { count: advanced.length })}
        </Button>
      )}
      {hasRiskProfiles(type) && (
        <Segmented
          size="sm"
          fullWidth
          aria-label={t('chartUi.indicator.riskProfile')}
          options={RISK_TIERS.map((tier) => ({ value: tier, label: riskProfileLabel(tier, type) }))}
          value={detectRiskProfile(type, params).riskTier}
          onChange={(tier) => setParams(applyRiskProfile(type, tier, params))}
        />
      )}
      <RawParams {...{ entry, params, setParams }} />
      {entry.paramsMeta.length === 0 && Object.keys(params).length === 0 && (
        <p className="indicator-settings__note">
          {t('chartUi.indicator.noDefaultParams', { link: t('chartUi.indicator.manualParams') })}
        </p>
      )}
      {entry.supportsSource !== false && <SourceRow {...props} />}
    </>
  )
}

/**
 * Offers the price sources and the other indicators in one select. The selected value comes from
 * usedSourceOf, which is given the active indicators as well as this one's configuration.
 */
function SourceRow({ indicator, activeIndicators, handleSourceChange }: SourceProps) {
  const { t } = useI18n()
  const prices = PRICE_SOURCES.map((value) => {
    const { key, code } = SOURCE_LABELS[value]
    return { value, label: code ? `${code} (${t(key)})` : t(key) }
  })
  // Several indicators of one type give one option, since the option's value is the type. The
  // indicator's own type and types without catalogue metadata are left out. A type that is itself
  // computed from this one stays in the list but is disabled, because choosing it would close a
  // circle: if B reads A, then A cannot choose B.
  const others = [...new Set(activeIndicators.map(({ type }) => type))]
    .filter((type) => type !== indicator.type && getIndicatorMeta(type))
    .map((type) => ({
      value: type,
      label: `${t('chartUi.indicator.indicatorPrefix')}: ${localizedIndicatorName(type)}`,
      disabled: isComputedFrom(type, indicator.type, activeIndicators),
    }))
  return (
    <label className="indicator-param__line indicator-settings__divider">
      <span className="indicator-param__label">
        <span>{t('chartUi.indicator.dataSource')}</span>
      </span>
      <Select
        size="sm"
        className="indicator-param__source"
        options={[...prices, ...others]}
        value={usedSourceOf(indicator, activeIndicators)}
        onChange={(event) => handleSourceChange(event.target.value)}
      />
    </label>
  )
}
