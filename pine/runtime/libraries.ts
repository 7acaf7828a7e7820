// The libraries that ship with the product, and how a library's source becomes a plain script.

const MATH_UTILS = `//@version=5
library("MathUtils")

export roundTo(value, decimals) =>
    math.round(value * math.pow(10, decimals)) / math.pow(10, decimals)

export clamp(value, minVal, maxVal) =>
    math.max(minVal, math.min(maxVal, value))

export normalize(value, minVal, maxVal) =>
    (value - minVal) / (maxVal - minVal)

export pctChange(current, previous) =>
    (current - previous) / math.abs(previous) * 100

export lerp(a, b, t) =>
    a + (b - a) * t
`

const SIGNAL_UTILS = `//@version=5
library("SignalUtils")

export crossCount(src, threshold, lookback) =>
    count = 0
    for i = 0 to lookback - 1
        if src[i] > threshold and src[i + 1] <= threshold
            count += 1
        if src[i] < threshold and src[i + 1] >= threshold
            count += 1
    count

export consecutiveBars(condition) =>
    count = 0
    if condition
        count := nz(count[1]) + 1
    count

export inRange(value, lower, upper) =>
    value >= lower and value <= upper
`

export const PINE_LIBRARY_SOURCES: ReadonlyMap<string, string> = new Map([
  ['MathUtils', MATH_UTILS],
  ['SignalUtils', SIGNAL_UTILS],
])

const LIBRARY_DECLARATION = /^\s*library\s*\(/
/** The word after it is a function's name, `type`, `enum`, `method`, or what a constant's declaration begins with. */
const EXPORT = /^([ \t]*)(export\s+)([\p{L}_][\p{L}\p{Nd}_]*)/u

/** The last segment of the path that names a shipped library decides, as in "someone/MathUtils/1". */
export function resolveBuiltinLibrarySource(path: string): string | undefined {
  const segments = path.trim().split('/')
  return PINE_LIBRARY_SOURCES.get(segments.findLast((segment) => PINE_LIBRARY_SOURCES.has(segment)) ?? '')
}

/** Blanks take the place of what is left out, so that errors name the lines and columns of the original. */
export function stripLibraryExportSyntax(source: string): string {
  return source
    .split('\n')
    .map((line) =>
      LIBRARY_DECLARATION.test(line)
        ? ''
        : line.replace(
            EXPORT,
            (_, indent: string, word: string, next: string) => indent + next + ' '.repeat(word.length),
          ),
    )
    .join('\n')
}
