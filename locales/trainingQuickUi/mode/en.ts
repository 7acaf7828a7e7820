/**
 * Labels the quick and planned trade styles of training in English.
 */
export default {
  aria: 'Trade style',
  quick: 'Quick',
  plan: 'Plan',
  quickHint: "Orders fill at this bar's close",
  planHint: 'Set entry, stop and target first',
  lockedHint: 'A trade keeps its style to its end',
}
