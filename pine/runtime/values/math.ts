import { clamp } from '#packages/core/math/clamp.ts'
import {
  builtin,
  constant,
  pure,
  type BuiltinCallContext,
  type PineBuiltin,
  type PineBuiltinHandler,
  type PineBuiltinTable,
} from '#pine/runtime/PineBuiltin.ts'
import { lengthOf, sourceOf } from '#pine/runtime/ta/kernels.ts'
import { isPineNa, pineNum, roundToTick } from './conversions.ts'

const CONSTANTS = { pi: Math.PI, e: Math.E, phi: 1.618033988749895, rphi: 0.618033988749895 }

const UNARY_MATH: Readonly<Record<string, (x: number) => number>> = {
  abs: Math.abs,
  floor: Math.floor,
  ceil: Math.ceil,
  sign: Math.sign,
  exp: Math.exp,
  sin: Math.sin,
  cos: Math.cos,
  tan: Math.tan,
  atan: Math.atan,
  sqrt: Math.sqrt,
  log: Math.log,
  log10: Math.log10,
  asin: (x) => Math.asin(clamp(x, -1, 1)),
  acos: (x) => Math.acos(clamp(x, -1, 1)),
  todegrees: (x) => (x * 180) / Math.PI,
  toradians: (x) => (x * Math.PI) / 180,
}

/** Every function may also be called without "math.". */
export function registerMathFunctions(): PineBuiltinTable {
  const functions: PineBuiltinTable = {
    ...Object.fromEntries(
      Object.entries(UNARY_MATH).map(([name, apply]) => [name, pure(['x|number'], (x) => apply(sourceOf(x)))]),
    ),
    pow: pure(['base', 'exponent'], (base, exponent) => (isPineNa(base) ? null : sourceOf(base) ** sourceOf(exponent))),
    max: ofAll((values) => values.reduce((a, b) => Math.max(a, b))),
    min: ofAll((values) => values.reduce((a, b) => Math.min(a, b))),
    avg: ofAll((values) => values.reduce((a, b) => a + b) / values.length),
    round: pure(['x|number', 'precision'], (x, precision) => roundToDecimals(sourceOf(x), pineNum(precision))),
    round_to_mintick: builtin(['x|number', 'tick'], ({ run }) => (x, givenTick) => {
      const tick = pineNum(givenTick ?? run.symbol.mintick)
      return tick > 0 ? roundToTick(sourceOf(x), tick) : sourceOf(x)
    }),
    random: pure(['min', 'max', 'seed'], (min, max, seed) => {
      const share = isPineNa(seed) ? Math.random() : seededRandom(pineNum(seed))
      return pineNum(min) + share * (pineNum(max ?? 1) - pineNum(min))
    }),
    sum: builtin(['source', 'length'], bindSum),
  }
  const members = {
    ...functions,
    ...Object.fromEntries(Object.entries(CONSTANTS).map(([name, value]) => [name, constant(value)])),
  }
  return {
    ...functions,
    ...Object.fromEntries(Object.entries(members).map(([name, member]) => [`math.${name}`, member])),
    // A replacement that is na itself stays na: an average that starts with `nz(ma[1], ta.sma(close, 100))` waits for it.
    nz: pure(['x|source', 'replacement'], (x, replacement = 0) =>
      isPineNa(x) ? (isPineNa(replacement) ? null : replacement) : x,
    ),
  }
}

/** Halves go up. A precision below 0 rounds to tens, hundreds and so on. */
export function roundToDecimals(x: number, precision: number): number {
  const scale = 10 ** Math.abs(Math.floor(precision))
  return precision < 0 ? Math.round(x / scale) * scale : Math.round(x * scale) / scale
}

/** Any number of arguments. One na makes the result na. */
function ofAll(compute: (values: number[]) => number): PineBuiltin {
  return pure(['…'], (...values) => (values.length > 0 ? compute(values.map(sourceOf)) : null))
}

/** The window is the last `length` bars: one na in it, or one bar on which the call did not run, makes the sum na. */
function bindSum({ run }: BuiltinCallContext): PineBuiltinHandler {
  const sources = run.series.createSeries()
  return (source, givenLength) => {
    const length = lengthOf(givenLength, 1)
    sources.record(sourceOf(source))
    let sum = 0
    for (let offset = 0; offset < length && !Number.isNaN(sum); offset++) sum += sources.at(offset)
    return sum
  }
}

/** One step of a 32-bit xorshift. It keeps no state, so a seed gives the same number on every bar. */
function seededRandom(seed: number): number {
  let x = seed | 0 || 1
  x ^= x << 13
  x ^= x >> 17
  x ^= x << 5
  return (x >>> 0) / 0xffff_ffff
}
