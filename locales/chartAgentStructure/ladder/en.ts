/**
 * English price level texts; summary puts {levels} after the pivot's close.
 */
export default {
  none: 'No key levels nearby',
  summary: '{pivot} {close}. {levels}',
  summaryItem: '{kind} {price} ({sources}), {distance} from {pivot}.',
}
