import { getLocale } from './i18n.ts'

/** Orders names as readers of the page's language expect it, whatever the browser's own language is. */
export function compareNames(a: string, b: string): number {
  return a.localeCompare(b, getLocale())
}
