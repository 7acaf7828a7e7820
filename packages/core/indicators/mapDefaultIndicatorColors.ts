import { getIndicatorMeta } from './indicatorMeta.ts'

/** The catalogue's saturated colours, and the calmer ones in which the product draws them. */
const PALETTE: Record<string, string> = {
  '#2962ff': '#5b5ef4',
  '#2196f3': '#5b8def',
  '#1976d2': '#527fba',
  '#f5a623': '#d6a45b',
  '#ff9800': '#d6a45b',
  '#ff6d00': '#d99a5e',
  '#ff5722': '#cc7a5e',
  '#f44336': '#cf6f73',
  '#ef5350': '#cf6f73',
  '#e91e63': '#c8738f',
  '#00bcd4': '#5faeb7',
  '#0097a7': '#5d9fa8',
  '#4caf50': '#69a67b',
  '#9c27b0': '#9877b5',
  '#7b1fa2': '#8f73aa',
  '#3f51b5': '#6f7fb8',
  '#5c6bc0': '#7784b9',
  '#795548': '#94786b',
}

/** Instances from older versions still carry these. */
const FORMER_KDJ_COLORS = ['#2962ff', '#ff6d00', '#e91e63']
const KDJ_COLORS = ['#5dade2', '#f5c878', '#bb86fc']

/** Translates a list that is the type's default into the product's palette. Any other list is only copied. */
export function mapDefaultIndicatorColors(type: string, colors: readonly string[]): string[]
export function mapDefaultIndicatorColors(type: string, colors: readonly string[] | undefined): string[] | undefined
export function mapDefaultIndicatorColors(type: string, colors: readonly string[] | undefined): string[] | undefined {
  if (!colors) return undefined
  if (type === 'KDJ' && isSameList(colors, FORMER_KDJ_COLORS)) return [...KDJ_COLORS]
  if (!isSameList(colors, getIndicatorMeta(type)?.defaultColors ?? [])) return [...colors]
  return colors.map((color) => PALETTE[color.toLowerCase()] ?? color)
}

function isSameList(a: readonly string[], b: readonly string[]): boolean {
  return a.length === b.length && a.every((color, position) => color.toLowerCase() === b[position]!.toLowerCase())
}
