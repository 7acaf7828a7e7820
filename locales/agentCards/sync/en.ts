/**
 * English sync states; a failed report still says the action itself is done.
 */
export default {
  syncing: 'The result is being reported to the Agent',
  failed: 'Done here. The Agent could not be told yet.',
  recovery: 'This action was interrupted. Check how it ended.',
}
