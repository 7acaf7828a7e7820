/** The version of an upgrade whose detector knows only that there are new files. */
export const PENDING_VERSION = 'pending'

export interface UpgradeAvailableDetail {
  newVersion: string
  currentVersion?: string
  source?: 'poll' | 'ws' | 'sw' | 'host-updater'
  isHotfix?: boolean
  releaseAt?: string
  newBuildId?: string
  currentBuildId?: string
  /** A forced upgrade waits neither for the user nor for unsaved content. */
  forced?: boolean
  forcedReason?: string
  minSupportedVersion?: string
  /** These two come from the desktop's updater. */
  readyToInstall?: boolean
  manualDownloadRequired?: boolean
}

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    'app:upgrade-available': UpgradeAvailableDetail
  }
}
