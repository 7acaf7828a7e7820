import { isRecord } from './isRecord.ts'

/**
 * Whether two values of plain data are equal, whatever the order of their fields. A field that is undefined counts as
 * absent. Parts that the two share are not looked into, which makes it far cheaper than comparing JSON texts.
 */
export function isSameJson(a: unknown, b: unknown): boolean {
  if (a === b || Object.is(a, b)) return true
  if (!isRecord(a) || !isRecord(b)) return false
  if (Array.isArray(a) || Array.isArray(b)) return Array.isArray(a) && Array.isArray(b) && isSameList(a, b)
  for (const key in a) if (!isSameJson(a[key], b[key])) return false
  for (const key in b) if (a[key] === undefined && b[key] !== undefined) return false
  return true
}

function isSameList(a: unknown[], b: unknown[]): boolean {
  if (a.length !== b.length) return false
  for (let index = 0; index < a.length; index++) if (!isSameJson(a[index], b[index])) return false
  return true
}
