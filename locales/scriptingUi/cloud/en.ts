export default {
  versionCopy: '{title} (cloud version)',
  authExpired: 'Your session has expired. Your scripts are saved on this device. Sign in to sync them.',
  network: 'There is no connection. Your scripts are saved on this device.',
  server: 'The server is unavailable. Your scripts are saved on this device.',
  failed: 'Your scripts could not be synced. They are saved on this device.',
  tooMany: '"{title}" is saved on this device only: an account holds at most {limit} scripts.',
  tooLong: '"{title}" is saved on this device only: a script may have at most {limit} characters.',
  malformed: '"{title}" is saved on this device only. Shorten its title, description or tags.',
}
