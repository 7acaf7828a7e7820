/*
 * Checks that a trend line rests on the newest pair of turns, for a rise and its mirrored fall,
 * and that a crossed line is passed over for an older one.
 */
import { expect, test } from 'vitest'
import { barsAlong, type Leg } from '#analysis/barsAlong.testing.ts'
import { findTrendLine } from './findTrendLine.ts'

/** Turns every ten bars. The lows at 10, 30 and 50 rise faster and faster. */
const RISE = [10, 24, 14, 34, 22, 42].map((level): Leg => [10, level])
/**
 * Mirrored about 25, so lows become highs: 10 turns into 40, 24 into 26.
 */
const FALL = RISE.map(([bars, level]): Leg => [bars, 50 - level])

test.each<{ name: string; legs: Leg[]; line: [string, number, number] }>([
  { name: 'a rise rests on its newest two lows', legs: RISE, line: ['rising', 30, 50] },
  { name: 'a fall stays below its newest two highs', legs: FALL, line: ['falling', 30, 50] },
  { name: 'a crossed line gives way to the one before', legs: [...RISE, [5, 24]], line: ['rising', 10, 30] },
])('$name', ({ legs, line }) => {
  const { direction, from, to } = findTrendLine(barsAlong(25, legs))!
  const turnOf = ({ index }: typeof from) => 10 * Math.round(index / 10)
  expect([direction, turnOf(from), turnOf(to)]).toEqual(line)
})
