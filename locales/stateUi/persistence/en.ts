/**
 * English messages for trouble with storing, moving or syncing the workspace. Each tells users
 * what happened to their data and, where they can act, what to do next. storageFull and diskFull
 * are separate cases: the first asks for scripts or templates to be deleted, the second for space
 * on the disk that holds the data folder. Only scriptsNotSynced takes a value, {count}.
 */
export default {
  namespaceMigrationFailed:
    'What you set up before signing in could not be fully moved to your account. Nothing is lost. Reload the page and sign in again.',
  scriptsNotSynced:
    'Your {count} scripts are too many to move to your account at once. They stay on this device: sign out to see and export them.',
  legacyCleanupFailed:
    'Outdated data could not be removed, so the workspace was not opened. Your saved workspace is unchanged. Try again.',
  schemaUpgradeFailed:
    'Your saved workspace could not be opened. It is still on this device. Try again, or close other Kestrune tabs first.',
  installedScriptsNotSynced: 'Your installed scripts are too large to sync. They stay on this device.',
  drawingSetsNotSynced: 'Your drawing sets are too large to sync. They stay on this device.',
  storageFull:
    'Storage is full, so your latest changes were not saved. Everything saved earlier is safe. Delete scripts or templates you no longer need.',
  diskFull:
    'The disk with the data folder is full, so nothing new is saved to your account. What was saved is safe. Free some space, and syncing resumes by itself.',
  nothingKept:
    'This browser blocks storage, so your changes are lost when you close the page. Allow site data to keep them.',
}
