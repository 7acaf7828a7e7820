/** CSS px. The main window takes these when no saved placement is usable. */
export const DEFAULT_WINDOW_WIDTH = 1280
export const DEFAULT_WINDOW_HEIGHT = 800

/** CSS px, for every desktop window. A smaller saved size is raised to them. */
export const MIN_WINDOW_WIDTH = 1024
export const MIN_WINDOW_HEIGHT = 640
