/**
 * The desktop shell dispatches this event on the page's `window` when the user closes the window by the system's button,
 * or quits the program. The page takes the matter over with `preventDefault()`: it asks about unsaved work, and then
 * either calls the bridge's `closeWindow` or tells the shell by `refuse` that the window stays. A window whose page
 * doesn't take it over closes at once.
 */
export const CLOSE_REQUEST_EVENT = 'kestrune:close-request'

/**
 * The desktop shell dispatches this event when the user reloads the page and the browser has asked whether it may go. The
 * page takes it over with `preventDefault()`, and reloads itself once its user agrees.
 */
export const RELOAD_REQUEST_EVENT = 'kestrune:reload-request'

/** The `detail` of a close request. */
export interface CloseRequest {
  /** For a question to the user: a quit also reaches a window that is hidden in the tray. */
  show: () => void
  refuse: () => void
}
