/** What the desktop's updater tells the main window, step by step. */
export type UpdaterStatus =
  | { type: 'checking' | 'not-available' }
  | {
      type: 'available'
      data: {
        version: string
        releaseNotes?: string
        releaseDate: string
        /** The running version is no longer supported. */
        forced?: true
        forcedReason?: string
        /** The host downloads nothing: the user has to fetch this version from the site. */
        noDownload?: true
      }
    }
  | { type: 'progress'; data: { percent: number; transferred: number; total: number; bytesPerSecond: number } }
  | { type: 'downloaded'; data: { version: string; releaseNotes?: string; releaseDate: string; percent: 100 } }
  | {
      type: 'error'
      data: { message: string; code?: 'SIGNATURE_INVALID' | 'SIGNATURE_UNVERIFIABLE' | 'INSTALL_FAILED' }
    }
