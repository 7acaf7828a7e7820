/** The boards of the mainland exchanges, as far as their daily price limits differ. */
export type AShareBoard = 'main' | 'chinext' | 'star' | 'beijing'

const BOARD_CODES: readonly (readonly [AShareBoard, RegExp])[] = [
  ['chinext', /^30[01]/],
  ['star', /^68[89]/],
  ['beijing', /^(?:(?:43|82|83|87|88)\d{4}|920\d{3})$/],
]

/** The code may carry its exchange suffix. */
export function boardOfCode(code: string): AShareBoard {
  const bare = code.replace(/\.[a-z\d]+$/i, '')
  return BOARD_CODES.find(([, pattern]) => pattern.test(bare))?.[0] ?? 'main'
}
