import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

/** A full Chromium starts toolbar pages for every window; without them the journeys take half the time. */
export const FASTEST_BROWSER = 'chromium-headless-shell'

/** Playwright itself gives up after half a minute, which a busy machine may need to start a browser. */
export const BROWSER_START_TIMEOUT_MS = 120_000

/** In order of preference. */
const NAMES = [FASTEST_BROWSER, 'chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']

/** The browser that the tests drive: the one that BROWSER_PATH names, or the best one on PATH. */
export function findBrowser() {
  return process.env['BROWSER_PATH'] || findProgram(...NAMES)
}

/** The first of these programs that lies on PATH. */
export function findProgram(/** @type {string[]} */ ...names) {
  const folders = (process.env['PATH'] ?? '').split(delimiter)
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find((path) => existsSync(path))
}
