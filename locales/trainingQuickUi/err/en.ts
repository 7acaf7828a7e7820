/**
 * Explains in English a locked price and the missing exits.
 */
export default { locked: 'Locked at the daily limit', noExits: 'Quick trades have no stop and no target' }
