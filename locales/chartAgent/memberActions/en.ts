/**
 * English texts for a card that changes or deletes the member's own drawings. Each entry under
 * patch describes one changed property: valued ones take {value}, so a lineWidth of 2 reads "width
 * 2", while switches such as locked need an on and an off text.
 */
export default {
  kind: {
    drawingEdit: 'Your drawings',
  },
  drawing: {
    aria: 'Change your drawings',
    summary: '{count} of your drawings',
    apply: 'Change',
    applyRemove: 'Delete',
    remove: 'Delete: {type}',
    update: 'Change: {type}',
    note: "The chart's own undo brings them back.",
    unchanged: 'Nothing was changed',
    patch: {
      color: 'color {value}',
      lineStyle: 'line {value}',
      lineWidth: 'width {value}',
      fillColor: 'fill {value}',
      fillOpacity: 'fill opacity {value}',
      extendLeft: {
        on: 'extended left',
        off: 'not extended left',
      },
      extendRight: {
        on: 'extended right',
        off: 'not extended right',
      },
      fontSize: 'text size {value}',
      text: 'text "{value}"',
      price: 'price {value}',
      visible: {
        on: 'shown',
        off: 'hidden',
      },
      locked: {
        on: 'locked',
        off: 'unlocked',
      },
    },
  },
}
