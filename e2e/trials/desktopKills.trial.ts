/*
 * Kills one process of a desktop window while the window stores numbered texts, then reads the
 * settings file to see that no confirmed text is gone. Storing runs alongside the kill and ends by
 * itself when the page no longer answers. The confirmed numbers and the counter live on through
 * all kills, so each check also covers what was confirmed in earlier rounds.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright'
import { expect, onTestFinished } from 'vitest'
import { DesktopProcess } from '#e2e/desktop/DesktopProcess.ts'
import { ServicesProcess } from '#e2e/harness/ServicesProcess.ts'
import { untilOpen } from '#e2e/start/visitor.ts'
import { settingsFilePath } from '#src/main/settings/SettingsStore.ts'
import { trial } from './trial.ts'

const KILLS = 100
const VICTIMS = ['host', 'browser', 'page'] as const
const MAX_STORING_MS = 1000
/** The texts take turns, since the file would otherwise outgrow what the program accepts. */
const KEYS = 100
const TEXT_LENGTH = 20_000

trial('a desktop window keeps what it has stored, whichever of its processes is killed', async (trial) => {
  const services = new ServicesProcess()
  onTestFinished(() => services.close())
  const { productOrigin, dataOrigin } = await services.start()
  const desktop = new DesktopProcess({ OPERATIONS_API_URL: productOrigin, KS_DATA_MARKET_URL: dataOrigin })
  onTestFinished(() => desktop.close())

  /** For each key, the number of the last text that the window was told is stored. */
  const confirmed = new Map<string, number>()
  let lastNumber = 0
  for (let kill = 0; kill < trial.scaled(KILLS); kill++) {
    const page = await desktop.start()
    await untilOpen(page)
    const earlierNumber = lastNumber
    const storing = keepStoring(page, () => ++lastNumber, confirmed)
    // The kill must not come before this round has stored something. If the last round ended at
    // number 40, this waits until 41 or a later one is confirmed.
    await expect.poll(() => Math.max(0, ...confirmed.values())).toBeGreaterThan(earlierNumber)
    await wait(trial.random() * MAX_STORING_MS)
    const victim = VICTIMS[Math.floor(trial.random() * VICTIMS.length)]!
    if (victim === 'browser') process.kill(desktop.browserProcessId, 'SIGKILL')
    if (victim === 'page') {
      const tools = await page.context().newCDPSession(page)
      // A crashed page may never answer, so the wait for it is capped.
      await Promise.race([tools.send('Page.crash').catch(() => {}), wait(MAX_STORING_MS)])
    }
    if (victim !== 'host') await wait(trial.random() * MAX_STORING_MS)
    await desktop.stop('SIGKILL')
    // The file may be compared only after this, when no further confirmation can be added to the
    // map.
    await storing

    const settings = JSON.parse(readFileSync(settingsFilePath(join(desktop.folder, 'desktop')), 'utf8')) as Record<
      string,
      string
    >
    // A later text may have arrived whose confirmation has not.
    const lost = [...confirmed].filter(([key, number]) => !(Number.parseInt(settings[key] ?? '') >= number))
    expect(lost).toEqual([])
    trial.figures[`kills of the ${victim}`] = Number(trial.figures[`kills of the ${victim}`] ?? 0) + 1
  }
  trial.figures['texts stored'] = lastNumber
})

/** Goes on until the page can store nothing more, and notes each text that it was told is stored. */
async function keepStoring(page: Page, nextNumber: () => number, confirmed: Map<string, number>) {
  for (;;) {
    const number = nextNumber()
    // Text 205 goes to key 5 and replaces text 105 there.
    const key = `${number % KEYS}:editorDraft`
    const text = `${number} `.padEnd(TEXT_LENGTH, 'x')
    const isStored = await page.evaluate(storeText, { key, text }).catch(() => undefined)
    if (isStored === undefined) return
    if (isStored === true) confirmed.set(key, number)
  }
}

/**
 * Runs inside the page, so it can use only its argument and the page's globals.
 */
function storeText({ key, text }: { key: string; text: string }) {
  return desktopBridge!.storeSet!(key, text)
}
