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
const TEXT_LENGTH = 2000

trial('a desktop window keeps what it has stored, whichever of its processes is killed', async (trial) => {
  const services = new ServicesProcess()
  onTestFinished(() => services.close())
  const { productOrigin, dataOrigin } = await services.start()
  const desktop = new DesktopProcess({ OPERATIONS_API_URL: productOrigin, KS_DATA_MARKET_URL: dataOrigin })
  onTestFinished(() => desktop.close())

  const confirmed = new Set<string>()
  for (let kill = 0; kill < trial.scaled(KILLS); kill++) {
    const page = await desktop.start()
    await untilOpen(page)
    const storing = keepStoring(page, kill, confirmed)
    await expect.poll(() => [...confirmed].some((key) => key.startsWith(`${kill}-`))).toBe(true)
    await wait(trial.random() * MAX_STORING_MS)
    const victim = VICTIMS[Math.floor(trial.random() * VICTIMS.length)]!
    if (victim === 'browser') process.kill(desktop.browserProcessId, 'SIGKILL')
    if (victim === 'page') {
      const tools = await page.context().newCDPSession(page)
      await Promise.race([tools.send('Page.crash').catch(() => {}), wait(MAX_STORING_MS)])
    }
    if (victim !== 'host') await wait(trial.random() * MAX_STORING_MS)
    await desktop.stop('SIGKILL')
    await storing

    const settings = JSON.parse(readFileSync(settingsFilePath(join(desktop.folder, 'desktop')), 'utf8')) as object
    expect([...confirmed].filter((key) => !(key in settings))).toEqual([])
    trial.figures[`kills of the ${victim}`] = Number(trial.figures[`kills of the ${victim}`] ?? 0) + 1
  }
  trial.figures['confirmed values'] = confirmed.size
})

/** Goes on until the page can store nothing more, and notes each value that it was told is stored. */
async function keepStoring(page: Page, kill: number, confirmed: Set<string>) {
  for (let number = 0; ; number++) {
    const key = `${kill}-${number}:editorDraft`
    const isStored = await page.evaluate(storeText, { key, length: TEXT_LENGTH }).catch(() => undefined)
    if (isStored === undefined) return
    if (isStored === true) confirmed.add(key)
  }
}

function storeText({ key, length }: { key: string; length: number }) {
  return desktopBridge!.storeSet!(key, 'x'.repeat(length))
}
