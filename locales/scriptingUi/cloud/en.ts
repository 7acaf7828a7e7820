/**
 * Explains in English why scripts were not synced, and reassures the user that they remain on the
 * device. The last three texts name the scripts concerned through {titles} and give a remedy or a
 * {limit}, which counts scripts in tooMany but characters in tooLong.
 */
export default {
  versionCopy: '{title} (cloud version)',
  authExpired: 'Your session has expired. Your scripts are saved on this device. Sign in to sync them.',
  network: 'There is no connection. Your scripts are saved on this device.',
  server: 'The server is unavailable. Your scripts are saved on this device.',
  failed: 'Your scripts could not be synced. They are saved on this device.',
  tooMany: 'Saved on this device only: {titles}. An account holds at most {limit} scripts.',
  tooLong: 'Saved on this device only: {titles}. A script may have at most {limit} characters.',
  malformed: 'Saved on this device only: {titles}. Shorten the title, description or tags.',
}
