/*
 * Turns the code of the given scripts into companion indicator types and adds to the workspace
 * store an indicator for each type that it lacks. A failure is logged and the next type still gets
 * its turn.
 */
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { companionIndicatorTypesOf } from '#scripts/templates/builtinTemplates.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

const log = createLogger('ScriptCompanions')

/** Adds the built-in indicators that show the lines on which these strategies trade, unless the chart has them. */
export function addScriptCompanionIndicators(scripts: readonly { code: string }[]): void {
  for (const type of scripts.flatMap(({ code }) => companionIndicatorTypesOf(code))) {
    // Read anew on each pass, so a type that two scripts share is found the second time.
    const { indicators, addIndicator } = useAppStore.getState()
    if (indicators.some((indicator) => indicator.type === type)) continue
    try {
      addIndicator(createIndicatorInstance(type))
      log.info('A companion indicator was added.', type)
    } catch (error) {
      log.warn('A companion indicator could not be added.', type, error)
    }
  }
}
