/**
 * English text for creating a canvas; the plus sign belongs to the label.
 */
export default {
  short: '+ New',
  label: '+ New canvas',
  failed: 'Could not create the canvas',
}
