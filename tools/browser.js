import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

/** A full Chromium starts toolbar pages for every window; without them the journeys take half the time. */
export const FASTEST_BROWSER = 'chromium-headless-shell'

/** In order of preference. */
const NAMES = [FASTEST_BROWSER, 'chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']

/** The browser that the tests drive: the one that BROWSER_PATH names, or the best one on PATH. */
export function findBrowser() {
  const folders = (process.env['PATH'] ?? '').split(delimiter)
  const candidates = NAMES.flatMap((name) => folders.map((folder) => join(folder, name)))
  return process.env['BROWSER_PATH'] || candidates.find((path) => existsSync(path))
}
