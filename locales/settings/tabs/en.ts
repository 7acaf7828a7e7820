/**
 * English names for the settings tabs, kept to one word each.
 */
export default {
  appearance: 'Appearance',
  language: 'Language',
  chart: 'Chart',
  drawing: 'Drawing',
  alerts: 'Alerts',
  shortcuts: 'Shortcuts',
  review: 'Review',
}
