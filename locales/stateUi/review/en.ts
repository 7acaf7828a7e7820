/**
 * English review notices; watchListFull takes the limit as {max} and the rejected instruments as
 * {names}.
 */
export default {
  watchListFull: 'The watch list holds {max} instruments. Not added: {names}',
  pendingSync: 'Some changes are saved on this device and still have to be synced',
  ledgerCleared: 'The holdings ledger was cleared on another device, and its records were removed here too',
}
