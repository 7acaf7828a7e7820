import { existsSync } from 'node:fs'
import { browserPaths, pathsOnPath } from '#src/main/shell/browser/browserPaths.js'

/** A full Chromium starts toolbar pages for every window; without them the journeys take half the time. */
export const FASTEST_BROWSER = 'chromium-headless-shell'

/** Playwright itself gives up after half a minute, which a busy machine may need to start a browser. */
export const BROWSER_START_TIMEOUT_MS = 120_000

/** The browser that the tests drive: the one that BROWSER_PATH names, or the best one that is installed. */
export function findBrowser() {
  return (
    process.env['BROWSER_PATH'] ||
    findProgram(FASTEST_BROWSER) ||
    browserPaths(process.env).find((path) => existsSync(path))
  )
}

/** The first of these programs that lies on PATH. */
export function findProgram(/** @type {string[]} */ ...names) {
  return pathsOnPath(names, process.env).find((path) => existsSync(path))
}
