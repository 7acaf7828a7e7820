/**
 * English drawing prompts, worded apart for mouse and touch; {points} is the total and {index} the
 * point's number, as in "Click point 2".
 */
export default {
  done: 'Done',
  clickToPlace: 'Click to place',
  clickFirstPoint: 'Click the first of {points} points',
  clickNextPoint: 'Click point {index}',
  tapToPlace: 'Tap to place',
  tapFirstPoint: 'Tap the first of {points} points',
  tapNextPoint: 'Tap point {index}',
  doubleTapToFinish: 'Double-tap to finish',
  pressAndDrag: 'Press and drag',
  doubleClickToFinish: 'Double-click to finish',
  returnToFinish: 'Return to the first point to finish',
}
