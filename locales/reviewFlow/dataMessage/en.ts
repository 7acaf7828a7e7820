/**
 * Builds English data notices from two parts. The base texts have no full stop because the
 * templates add it: "Showing earlier figures. Sign in again."
 */
export default {
  basePartial: 'Some figures are missing',
  baseError: 'Failed to load the figures',
  baseStale: 'Showing earlier figures',
  loginExpired: '{base}. Sign in again.',
  marketUnavailable: '{base}. This market is not available now.',
  serviceRetry: '{base}. Retrying automatically.',
  partialRetry: '{base}. Retrying automatically.',
}
