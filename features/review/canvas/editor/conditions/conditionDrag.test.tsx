/*
 * Checks conditionDrag in a real DOM, with one group nested in a row of another, by sending drag
 * events by hand and comparing acceptance with the moves reported.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { conditionDrag } from './conditionDrag.ts'

test('a condition can be dropped exactly where the drop moves it', async () => {
  const onMove = vi.fn()
  const row = (groupId: string, index: number) =>
    conditionDrag({ groupId, index, siblings: 2, onMove: (from, to) => onMove(groupId, from, to) })
  const { container } = await render(
    <ul>
      <li id="outer-0" {...row('Outer', 0).row}>
        <i {...row('Outer', 0).grip} />
      </li>
      <li id="outer-1" {...row('Outer', 1).row}>
        <p id="inner-0" {...row('Inner', 0).row}>
          <b {...row('Inner', 0).grip} />
        </p>
        <p id="inner-1" {...row('Inner', 1).row} />
      </li>
    </ul>,
  )
  const dragTo = (grip: string, target: string) => {
    const dataTransfer = new DataTransfer()
    // dispatchEvent returns false once a handler has called preventDefault, so the negation gives
    // true for an accepted event.
    const send = (selector: string, type: string) =>
      !container
        .querySelector(selector)!
        .dispatchEvent(new DragEvent(type, { bubbles: true, cancelable: true, dataTransfer }))
    send(grip, 'dragstart')
    const isAccepted = send(target, 'dragover')
    send(target, 'drop')
    // The splice also empties the record, so one drag doesn't see the moves of the one before.
    return { isAccepted, moves: onMove.mock.calls.splice(0) }
  }
  expect(dragTo('b', '#inner-1')).toEqual({ isAccepted: true, moves: [['Inner', 0, 1]] })
  // The drop is sent even after a refused dragover, which shows that onDrop checks the group
  // itself.
  expect(dragTo('b', '#outer-0')).toEqual({ isAccepted: false, moves: [] })
  // A group is a row of the group around it.
  expect(dragTo('i', '#inner-1')).toEqual({ isAccepted: true, moves: [['Outer', 0, 1]] })
})
