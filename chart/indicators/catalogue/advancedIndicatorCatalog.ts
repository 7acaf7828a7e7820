/*
 * Builds the fixed list of research tools as plain records and finds one by its type. The records
 * hold keys for the label and description, not the texts themselves.
 */
import type { ChartFeatureKey } from '#packages/core/chart/chartUiFeatures.ts'

/** The research tools, in the order of their menu. Main force has no settings, and only the phone's list offers it. */
export const ADVANCED_INDICATOR_CATALOG = [
  tool(
    'VOLUME_PROFILE',
    'advanced.volume_profile',
    'toolbar.moreMenu.volumeProfileLabel',
    'toolbar.moreMenu.volumeProfile',
  ),
  tool('SMC', 'advanced.smc', 'toolbar.moreMenu.smc', 'toolbar.moreMenu.smcDesc'),
  tool('CHANLUN', 'advanced.chanlun', 'toolbar.moreMenu.chanlun', 'toolbar.moreMenu.chanlunDesc'),
  tool('DOW_THEORY', 'advanced.dow_theory', 'toolbar.moreMenu.dowTheory', 'toolbar.moreMenu.dowTheoryDesc'),
  tool('RESONANCE', 'advanced.resonance', 'toolbar.moreMenu.resonance', 'toolbar.moreMenu.resonanceDesc'),
  tool(
    'DIVERGENCE_PANEL',
    'advanced.divergence_panel',
    'toolbar.moreMenu.divergence',
    'toolbar.moreMenu.divergenceDesc',
  ),
  tool('PATTERNS', 'advanced.patterns', 'toolbar.moreMenu.patterns', 'toolbar.moreMenu.patternsDesc'),
  tool('WYCKOFF', 'advanced.wyckoff', 'toolbar.moreMenu.wyckoff', 'toolbar.moreMenu.wyckoffDesc'),
  tool('MAIN_FORCE', 'advanced.main_force', 'toolbar.moreMenu.mainForce', 'toolbar.moreMenu.mainForceDesc'),
]

/**
 * A union of the literal types in the list, so a new entry widens it without a second edit.
 */
export type AdvancedIndicatorType = (typeof ADVANCED_INDICATOR_CATALOG)[number]['type']

/**
 * Takes any string, so callers can pass an ordinary indicator type and get undefined.
 */
export function advancedIndicatorOf(type: string) {
  return ADVANCED_INDICATOR_CATALOG.find((entry) => entry.type === type)
}

/**
 * The generic parameter keeps each type as a literal; with a plain `string` the union above would
 * collapse to `string`.
 */
function tool<Type extends string>(type: Type, feature: ChartFeatureKey, labelKey: string, descriptionKey: string) {
  return { type, feature, labelKey, descriptionKey, hasSettings: type !== 'MAIN_FORCE' }
}
