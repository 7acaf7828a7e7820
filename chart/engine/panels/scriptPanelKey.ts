/** A script panel's key is "Script_P2", or "Script_<id>_P2" with the script's id. */
const KEY_PREFIX = 'Script_'
const PANEL_SCRIPT = /^Script_(.+)_P\d+$/
const PANEL_NUMBER = /_P(\d+)$/

/** How a script's output names its panel: by key or, lacking one, by number. */
interface RoutedOutput {
  scriptSubPanelKey?: string
  panel?: number
}

export function scriptSubPanelKeyOf(scriptId: string, panel: number): string {
  return `${KEY_PREFIX}${encodeURIComponent(scriptId)}_P${panel}`
}

/** Returns the script's id, with which the id of each of its plots begins. */
export function scriptIdOfPlot(plotId: string): string | undefined {
  const end = plotId.indexOf('::')
  return end < 0 ? undefined : decodeURIComponent(plotId.slice(0, end))
}

export function isScriptSubPanelKey(type: string): boolean {
  return type.startsWith(KEY_PREFIX)
}

export function scriptIdOfPanelKey(key: string): string | undefined {
  const id = PANEL_SCRIPT.exec(key)?.[1]
  return id && decodeURIComponent(id)
}

/** Returns the panel number in a key, or NaN when it has none. */
export function scriptPanelNumberOfKey(key: string): number {
  return Number(PANEL_NUMBER.exec(key)?.[1])
}

/** Filters a script's candles, lines, line fills, boxes or shapes down to those that this panel shows. */
export function getScriptOutputsForPanel<Output extends RoutedOutput>(
  outputs: readonly Output[],
  key: string,
): Output[] {
  const number = scriptPanelNumberOfKey(key)
  return outputs.filter(({ scriptSubPanelKey, panel }) =>
    scriptSubPanelKey ? scriptSubPanelKey === key : panel === number,
  )
}
