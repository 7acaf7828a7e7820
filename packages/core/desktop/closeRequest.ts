/**
 * The desktop shell dispatches this event on the page's `window` when the user closes the window by the system's button,
 * or quits the program. The page takes the matter over with `preventDefault()`: it asks about unsaved work, and then
 * either calls the bridge's `closeWindow` or tells the shell by `refuse` that the window stays. A window whose page
 * doesn't take it over closes at once.
 */
export const CLOSE_REQUEST_EVENT = 'kestrune:close-request'

/** The event's `detail`. */
export interface CloseRequest {
  /** For a question to the user: a quit also reaches a window that is hidden in the tray. */
  show: () => void
  refuse: () => void
}
