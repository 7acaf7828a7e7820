/**
 * Counts per module instance: a second instance would start again at 1.
 */
let visits = 0

export function countVisit(): number {
  return ++visits
}
