import { accessSync, constants } from 'node:fs'
import { browserPaths } from './browserPaths.js'

/** The name of the setting that holds the path of the browser. */
export const BROWSER_SETTING = 'KESTRUNE_DESKTOP_BROWSER'

/** The installed browser that shows the windows: the one that the setting names, or else Chromium, Chrome or Edge. */
export function findDesktopBrowser(environment: Record<string, string | undefined>): string | undefined {
  return environment[BROWSER_SETTING] || browserPaths(environment).find(isProgram)
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}
