/** "Script_P2", or with the script's id between: "Script_<id>_P2". */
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

/** The ids of a script's plots begin with its own id. */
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

/** Returns NaN when the key carries none. */
export function scriptPanelNumberOfKey(key: string): number {
  return Number(PANEL_NUMBER.exec(key)?.[1])
}

/** Returns of a script's candles, lines, line fills, boxes or shapes, those that this panel shows. */
export function getScriptOutputsForPanel<Output extends RoutedOutput>(
  outputs: readonly Output[],
  key: string,
): Output[] {
  const number = scriptPanelNumberOfKey(key)
  return outputs.filter(({ scriptSubPanelKey, panel }) =>
    scriptSubPanelKey ? scriptSubPanelKey === key : panel === number,
  )
}
