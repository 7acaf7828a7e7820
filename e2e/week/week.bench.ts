// How long the clicks and keys of the week hold up the page. The week's journeys run as they stand, two at a time.
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { scriptOf } from '#tools/runTool.js'
import { reportFigure } from '#tools/testing/compareSpeed.ts'
import type { Holdup } from './recordHoldups.ts'

const GOAL_MS = 100
/** What is slow by its own work is slow in every round, and what met a busy machine is not. */
const ROUNDS = 2
/** A day that another language repeats is left out. */
const JOURNEYS = '^(?!Monday in zh-CN)'
/** Shown of each day, the slowest first. */
const SHOWN = 3

execFileSync(process.execPath, ['tools/build.js'])
const folder = mkdtempSync(join(tmpdir(), 'kestrune-week-'))
try {
  const rounds = Array.from({ length: ROUNDS }, (_, round) => spendWeek(join(folder, String(round))))
  for (const [day, inputs] of rounds[0]!) {
    const least = [...inputs].map(([input, ms]) => ({
      input,
      ms: Math.min(ms, ...rounds.map((round) => round.get(day)?.get(input) ?? Infinity)),
    }))
    for (const { input, ms } of least.toSorted((a, b) => b.ms - a.ms).slice(0, SHOWN))
      reportFigure({ name: `${day}: ${input}`, value: ms, goal: GOAL_MS, unit: 'ms' })
  }
} finally {
  rmSync(folder, { recursive: true })
}

/** Returns the longest holdup of each input, by days. */
function spendWeek(file: string): Map<string, Map<string, number>> {
  const options = ['--project', 'week', '--maxWorkers', '2', '-t', JOURNEYS]
  execFileSync(process.execPath, [scriptOf('vitest'), 'run', ...options], {
    env: { ...process.env, KESTRUNE_HOLDUPS: file },
    stdio: ['ignore', 'ignore', 'inherit'],
  })
  const days = new Map<string, Map<string, number>>()
  for (const line of readFileSync(file, 'utf8').trim().split('\n')) {
    const { day, input, ms } = JSON.parse(line) as Holdup
    if (!days.has(day)) days.set(day, new Map())
    days.get(day)!.set(input, Math.max(ms, days.get(day)!.get(input) ?? 0))
  }
  return days
}
