/*
 * Renders the settings rows for the Chan Lun parameters in the app store and writes each change
 * straight back to it. Rows get their props from two small builders inside the component, one for
 * booleans and one for settings with options, so a row needs little more than a field name. The
 * scheme on top is not a stored setting: it is worked out on each render from the two profile
 * fields, and choosing one writes just those fields. The expert groups depend on a local flag, and
 * some rows also on other parameters.
 */
import { ChevronDown, ChevronRight } from 'lucide-react'
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import {
  SettingsAction,
  SettingsActions,
  SettingsGroup,
  SettingsSegmentedRow,
  SettingsSelectRow,
  SettingsToggleRow,
} from '#features/analyses/sheet/controls.tsx'
import { DEFAULT_CHANLUN_PARAMS, type ChanLunParams } from '#packages/core/analysis/chanlun/chanLunParams.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

/**
 * A scheme is nothing but this pair of values, so no two schemes may share a pair, or detection
 * would find just the first. `satisfies` checks the values against the parameters while `as const`
 * keeps the exact keys, from which `Scheme` is taken.
 */
const CHANLUN_PRESETS = {
  classic: { biProfile: 'standard', zsProfile: 'standard' },
  strict: { biProfile: 'standard', zsProfile: 'strict' },
  community: { biProfile: 'czsc', zsProfile: 'ks' },
} as const satisfies Record<string, Partial<ChanLunParams>>

type Scheme = keyof typeof CHANLUN_PRESETS

/**
 * Typed by `Scheme`, so a new preset does not compile until it has a title and a hint here.
 */
const CHANLUN_SCHEME_KEYS: Record<Scheme, { title: string; hint: string }> = {
  classic: { title: 'chartUi.chanLun.schemeClassic', hint: 'chartUi.chanLun.schemeHintClassic' },
  strict: { title: 'chartUi.chanLun.schemeStrict', hint: 'chartUi.chanLun.schemeHintStrict' },
  community: { title: 'chartUi.chanLun.schemeCommunity', hint: 'chartUi.chanLun.schemeHintCommunity' },
}
/**
 * The cast is needed because `Object.keys` returns plain strings. The order is that of the presets
 * above, and it is also the order of the options on screen.
 */
const SCHEMES = Object.keys(CHANLUN_PRESETS) as Scheme[]

/** For each setting with options: the key of its label, and those of its values. */
const CHOICES = {
  signalMode: [
    'chartUi.chanLun.signalMode',
    { theory: 'chartUi.chanLun.modeTheory', assisted: 'chartUi.chanLun.modeAssisted' },
  ],
  colorPalette: [
    'chartUi.chanLun.palette',
    { ink: 'chartUi.chanLun.paletteInk', classic: 'chartUi.chanLun.paletteClassic' },
  ],
  signalScope: [
    'chartUi.chanLun.signalScope',
    { all: 'chartUi.chanLun.scopeAll', bi: 'chartUi.chanLun.scopeBi', xd: 'chartUi.chanLun.scopeXd' },
  ],
  learningMode: [
    'chartUi.chanLun.labelStyle',
    { L1: 'chartUi.chanLun.labelL1', L2: 'chartUi.chanLun.labelL2', L3: 'chartUi.chanLun.labelL3' },
  ],
  biProfile: [
    'chartUi.chanLun.biProfile',
    { standard: 'chartUi.chanLun.biFive', czsc: 'chartUi.chanLun.biFour', aggressive: 'chartUi.chanLun.biThree' },
  ],
  zsProfile: [
    'chartUi.chanLun.zsProfile',
    { standard: 'chartUi.chanLun.zsFixed', strict: 'chartUi.chanLun.zsInSegments', ks: 'chartUi.chanLun.zsShrinking' },
  ],
  segmentAlgorithm: [
    'chartUi.chanLun.segmentAlgorithm',
    { characteristic_sequence: 'chartUi.chanLun.segmentSequence', simple_overlap: 'chartUi.chanLun.segmentOverlap' },
  ],
  signalProfile: [
    'chartUi.chanLun.signalProfile',
    {
      conservative: 'chartUi.chanLun.signalsFew',
      balanced: 'chartUi.chanLun.signalsBalanced',
      aggressive: 'chartUi.chanLun.signalsMany',
    },
  ],
} as const

/**
 * Union of the parameter names whose value is a boolean, so `toggle` cannot be given a field such
 * as `biProfile`. Other fields map to `never`, which drops out of the union, and `-?` keeps
 * `undefined` from joining it.
 */
type Flag = {
  [Field in keyof ChanLunParams]-?: ChanLunParams[Field] extends boolean ? Field : never
}[keyof ChanLunParams]

export function ChanLunSettingsSection() {
  const { t } = useI18n()
  // Local state, so the expert groups are closed again whenever the section is mounted anew.
  const [isExpert, setExpert] = useState(false)
  const params = useAppStore((state) => state.chanLunParams)
  const update = useAppStore((state) => state.updateChanLunParams)
  const scheme = detectChanLunPreset(params)
  // Every mode but 'assisted' counts as theory. The flag picks the hints and hides the
  // `signalProfile` row, but hiding it leaves the stored value as it was.
  const isTheory = params.signalMode !== 'assisted'
  const toggle = (field: Flag, labelKey: string) => ({
    label: t(labelKey),
    on: params[field],
    onChange: (on: boolean) => update({ [field]: on }),
  })
  // Builds the props of a row from its entry in `CHOICES`; the options appear in the order written
  // there.
  const choice = (field: keyof typeof CHOICES) => ({
    label: t(CHOICES[field][0]),
    value: params[field],
    options: Object.entries<string>(CHOICES[field][1]).map(([value, key]) => ({ value, label: t(key) })),
    // `value` is a plain string here, so the compiler does not tie it to `field`. What keeps the
    // two matched is that a row offers just the keys listed under its own field, so those keys
    // must be real values of the parameter.
    onChange: (value: string) => update({ [field]: value }),
  })

  // Rows that refine a hidden mark are dropped with it: without `showZhongShus` its two
  // sub-switches go, and without `showBuySellPoints` the scope and label style go. Reset writes
  // all the defaults but carries over the current `enabled`, so it does not switch the analysis on
  // or off.
  return (
    <>
      <SettingsGroup>
        <SettingsSegmentedRow
          label={t('chartUi.chanLun.scheme')}
          hint={t(scheme ? CHANLUN_SCHEME_KEYS[scheme].hint : 'chartUi.chanLun.schemeHintCustom')}
          value={scheme}
          options={SCHEMES.map((value) => ({ value, label: t(CHANLUN_SCHEME_KEYS[value].title) }))}
          onChange={(next) => update(CHANLUN_PRESETS[next])}
        />
        <SettingsSegmentedRow
          {...choice('signalMode')}
          hint={t(isTheory ? 'chartUi.chanLun.contextTheoryHint' : 'chartUi.chanLun.contextAssistedHint')}
        />
        <SettingsSegmentedRow {...choice('colorPalette')} />
      </SettingsGroup>
      <SettingsGroup title={t('chartUi.chanLun.displayContent')}>
        <SettingsToggleRow {...toggle('showBis', 'chartUi.chanLun.bi')} />
        <SettingsToggleRow {...toggle('showXianDuans', 'chartUi.chanLun.xianDuan')} />
        <SettingsToggleRow {...toggle('showZhongShus', 'chartUi.chanLun.zhongShu')} />
        <SettingsToggleRow
          {...toggle('showBuySellPoints', 'chartUi.chanLun.buySellPoints')}
          hint={t(isTheory ? 'chartUi.chanLun.buySellTheoryDesc' : 'chartUi.chanLun.buySellAssistedDesc')}
        />
        <SettingsActions>
          <SettingsAction
            aria-expanded={isExpert}
            icon={<Icon icon={isExpert ? ChevronDown : ChevronRight} size="sm" />}
            onClick={() => setExpert(!isExpert)}
          >
            {t('chartUi.chanLun.expertMode')}
          </SettingsAction>
          <SettingsAction onClick={() => update({ ...DEFAULT_CHANLUN_PARAMS, enabled: params.enabled })}>
            {t('chartUi.chanLun.reset')}
          </SettingsAction>
        </SettingsActions>
      </SettingsGroup>
      {isExpert && (
        <>
          <SettingsGroup title={t('chartUi.chanLun.advancedDisplay')}>
            {params.showZhongShus && <SettingsToggleRow {...toggle('showBiZhongShus', 'chartUi.chanLun.zhongShuBi')} />}
            {params.showZhongShus && <SettingsToggleRow {...toggle('showXdZhongShus', 'chartUi.chanLun.zhongShuXd')} />}
            <SettingsToggleRow {...toggle('showFenxings', 'chartUi.chanLun.fenxingMark')} />
            <SettingsToggleRow {...toggle('showDivergences', 'chartUi.chanLun.divergenceMark')} />
            <SettingsToggleRow
              {...toggle('simplifyDisplay', 'chartUi.chanLun.simplifyTitle')}
              hint={t('chartUi.chanLun.simplifyDesc')}
            />
            {params.showBuySellPoints && <SettingsSegmentedRow {...choice('signalScope')} />}
            {params.showBuySellPoints && <SettingsSegmentedRow {...choice('learningMode')} />}
          </SettingsGroup>
          <SettingsGroup title={t('chartUi.chanLun.rules')}>
            <SettingsSelectRow {...choice('biProfile')} />
            <SettingsSelectRow {...choice('zsProfile')} />
            <SettingsSelectRow {...choice('segmentAlgorithm')} />
            {!isTheory && <SettingsSelectRow {...choice('signalProfile')} />}
          </SettingsGroup>
        </>
      )}
    </>
  )
}

/**
 * Compares both fields, as one alone does not decide: 'standard' as `biProfile` belongs to classic
 * and strict alike. So 'czsc' with 'ks' gives community, while 'standard' with 'ks' matches none
 * and gives `undefined`, which leaves the scheme row without a value and shows the custom hint.
 */
function detectChanLunPreset({
  biProfile,
  zsProfile,
}: Pick<ChanLunParams, 'biProfile' | 'zsProfile'>): Scheme | undefined {
  return SCHEMES.find(
    (scheme) => CHANLUN_PRESETS[scheme].biProfile === biProfile && CHANLUN_PRESETS[scheme].zsProfile === zsProfile,
  )
}
