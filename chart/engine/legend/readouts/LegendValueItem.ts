/** One series at one bar, ready to be shown. */
export interface LegendValueItem {
  key: string
  label: string
  value: number
  displayValue: string
  color: string
}
