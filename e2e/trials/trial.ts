import { test } from 'vitest'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { seededRandom } from '#tools/testing/seededRandom.ts'

/** It only ends a trial that hangs. A full one takes several times as long on a busy machine as on an idle one. */
const TIME_LIMIT_MS = 90 * MINUTE_MS

export interface Trial {
  seed: number
  /** Numbers in [0, 1) that repeat for the seed. */
  random: () => number
  /** The part of a full count or duration that `--share` asks for, and at least 1. */
  scaled: (full: number) => number
  /** What is put here is printed when the trial ends, also when it fails. */
  figures: Record<string, number | string>
}

/** Declares a trial of `npm run trials`. It runs as a test does, so the harness and `expect` work in it. */
export function trial(title: string, run: (trial: Trial) => Promise<void>): void {
  const seed = Number(process.env['KESTRUNE_TRIAL_SEED'])
  const share = Number(process.env['KESTRUNE_TRIAL_SHARE'])
  const scaled = (full: number) => Math.ceil(full * share)

  test(title, { timeout: TIME_LIMIT_MS }, async ({ onTestFinished }) => {
    const figures: Trial['figures'] = {}
    const startMs = Date.now()
    onTestFinished(() => {
      const seconds = Math.round((Date.now() - startMs) / 1000)
      const rows = Object.entries(figures).map(([name, figure]) => `${String(figure).padStart(10)}  ${name}\n`)
      process.stdout.write(`\n${title} (seed ${seed}, ${seconds} s)\n${rows.join('')}\n`)
    })
    await run({ seed, random: seededRandom(seed), scaled, figures })
  })
}
