/**
 * Labels the drawing toolbar in English, with the magnet strengths nested under magnetModes.
 * English inflects the noun, so deletedAll has a singular twin, deletedAll_one: "Deleted 1
 * drawing" against "Deleted 3 drawings". {label} and {count} are placeholders and must keep their
 * spelling.
 */
export default {
  title: 'Drawing tools',
  groupTooltip: '{label} · Double-click to keep drawing',
  derivedAxisUnsupported: 'This chart type does not support drawings',
  collapse: 'Collapse drawing tools',
  expand: 'Expand drawing tools',
  magnet: 'Magnet',
  magnetModes: {
    off: 'Off',
    weak: 'Weak',
    strong: 'Strong',
  },
  lockAll: 'Lock all drawings',
  deleteAll: 'Delete all drawings',
  deletedAll: 'Deleted {count} drawings',
  deletedAll_one: 'Deleted {count} drawing',
  undo: 'Undo',
  redo: 'Redo',
}
