export default {
  basePartial: 'Some figures are missing',
  baseError: 'Failed to load the figures',
  baseStale: 'These are the figures from before',
  loginExpired: '{base}. Sign in again.',
  marketUnavailable: '{base}. This market is not available now.',
  serviceRetry: '{base}. They are asked for again by themselves.',
  partialRetry: '{base}. They are asked for again by themselves.',
}
