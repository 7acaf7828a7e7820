/**
 * English messages for how an Agent action ended or why it was refused. The wording separates
 * outcomes that leave things unchanged, such as stopped and storageUnavailable, from unconfirmed,
 * where the result is unknown; merging them would tell the member something untrue about their
 * workspace.
 */
export default {
  actionIncomplete: 'The action in this answer cannot be carried out. Ask again.',
  unconfirmed: 'It is not clear how this action ended',
  needsConfirmation: 'This action needs your confirmation',
  stopped: 'The action was stopped before anything was changed',
  storageUnavailable:
    'Nothing was changed, because this browser could not note it down. Free some storage and try again.',
  notApplied: 'There is nothing to undo',
  nothingToSave: 'There is nothing to finish',
  accountChanged: 'The account has changed, so the action was ended',
  unreadable: 'What this device knows of the action cannot be read',
  settledElsewhere: 'Another device has already settled this action',
  expired: 'The time to confirm this action has passed. Ask again.',
  chartChanged: 'The chart has changed since. Go back to it or ask again.',
  failed: 'The action could not be carried out',
}
