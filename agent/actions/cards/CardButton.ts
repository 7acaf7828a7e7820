export interface CardButton {
  label: string
  onClick(): void
  disabled?: boolean
  /** Shown as a tooltip. */
  title?: string
}

export interface CardError {
  text: string
  /** What the user can do about it. */
  action?: CardButton
}
