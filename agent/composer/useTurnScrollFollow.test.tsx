/*
 * Checks where a conversation's list rests while an answer grows, is completed, or gives way to
 * another conversation. The turns are boxes of given heights in a list that shows 200 px, so each
 * expected offset can be worked out. The hook's result is published through a shared ref, which
 * lets a test call it between renders. For an answer, a test calls `followTurn`, renders a live
 * height, calls `markCompleted` with the coming turn's id, and then renders that turn in place of
 * the live one.
 */
import { createRef, useImperativeHandle } from 'react'
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { useTurnScrollFollow } from './useTurnScrollFollow.ts'

const positions = new Map<string, number>()
/**
 * A conversation without a saved offset gets a number beyond the end of any list here, which is
 * how a new one opens at its end.
 */
const readPosition = (key: string) => positions.get(key) ?? Number.MAX_SAFE_INTEGER
const savePosition = (key: string, offset: number) => void positions.set(key, offset)

interface ListProps {
  conversationKey?: string
  /** The heights of the answers, in CSS px. */
  turns: number[]
  live?: number
  /** How high the question and its steps are above the text, while the answer is written and afterwards. */
  heads?: { live: number; completed: number }
}

const handle = createRef<ReturnType<typeof useTurnScrollFollow>>()

function List({ conversationKey = 'talk', turns, live, heads }: ListProps) {
  const follow = useTurnScrollFollow({ conversationKey, readPosition, savePosition, content: [turns, live] })
  useImperativeHandle(handle, () => follow)
  // Ids count from t0, so the live answer after one turn becomes t1 when it is completed.
  return (
    <div
      ref={follow.listRef}
      onScroll={follow.onScroll}
      style={{ position: 'relative', height: 200, overflow: 'auto' }}
    >
      {turns.map((height, index) => (
        <div key={index} data-turn-id={`t${index}`} style={{ height }}>
          {heads && <Text top={heads.completed} />}
        </div>
      ))}
      {live !== undefined && (
        <div data-live-turn style={{ height: live }}>
          {heads && <Text top={heads.live} />}
        </div>
      )}
    </div>
  )
}

/**
 * Puts an empty answer element below a head of the given height, so a test can move the text
 * within its turn.
 */
function Text({ top: height }: { top: number }) {
  return (
    <>
      <div style={{ height }} />
      <div className="turn__answer" />
    </>
  )
}

const top = () => handle.current!.listRef.current!.scrollTop

async function scrollTo(offset: number): Promise<void> {
  handle.current!.listRef.current!.scrollTop = offset
  // The browser tells of a scroll with the next frame.
  await new Promise(requestAnimationFrame)
  await new Promise(requestAnimationFrame)
}

test('a growing answer stays in view from its beginning, and the list rests once it is complete', async () => {
  const { rerender } = await render(<List turns={[300]} />)
  handle.current!.followTurn()
  await rerender(<List turns={[300]} live={50} />)
  // The end of the list: 300 + 50 - 200.
  expect(top()).toBe(150)
  await rerender(<List turns={[300]} live={900} />)
  // The end would be at 1000, but the list stops at 300, where the answer begins.
  expect(top()).toBe(300)
  handle.current!.markCompleted('t1')
  await rerender(<List turns={[300, 1000]} />)
  await rerender(<List turns={[300, 1400]} />)
  expect(top()).toBe(300)
})

test('whoever scrolls away to read is not pulled back, until they return to the end', async () => {
  const { rerender } = await render(<List turns={[300]} />)
  handle.current!.followTurn()
  await rerender(<List turns={[300]} live={900} />)
  await scrollTo(40)
  await rerender(<List turns={[300]} live={1000} />)
  expect(top()).toBe(40)
  // The end is at 1100, and 40 px short of it still counts as having returned.
  await scrollTo(1300 - 200 - 40)
  await rerender(<List turns={[300]} live={1200} />)
  // From there the list follows the end, past the answer's beginning at 300.
  expect(top()).toBe(1500 - 200)
})

// The head shrinks from 100 to 40 on completion, so the text moves up by 60 and the offset has to
// follow. At 100 the 200 px in view show just the first turn, where nothing moves.
test.each([
  { name: 'from its beginning', scrolledTo: undefined, restsAt: 300 - 60 },
  { name: 'at its end', scrolledTo: 1000, restsAt: 1000 - 60 },
  { name: 'in its middle', scrolledTo: 500, restsAt: 500 - 60 },
  { name: 'and is back at an earlier one', scrolledTo: 100, restsAt: 100 },
])('the text stays in its place when the answer is complete, for a reader who follows $name', async (reader) => {
  const heads = { live: 100, completed: 40 }
  const { rerender } = await render(<List turns={[300]} heads={heads} />)
  handle.current!.followTurn()
  await rerender(<List turns={[300]} live={900} heads={heads} />)
  if (reader.scrolledTo !== undefined) await scrollTo(reader.scrolledTo)
  handle.current!.markCompleted('t1')
  // With 1300 px for the completed turn the list can scroll to 1400, so the browser's own limit
  // does not affect the expected offsets.
  await rerender(<List turns={[300, 1300]} heads={heads} />)
  expect(top()).toBe(reader.restsAt)
})

test('each conversation opens where it was left, and a new one at its end', async () => {
  const { rerender } = await render(<List conversationKey="one" turns={[900]} />)
  await scrollTo(120)
  // The same list element goes on with another key, so the offset of "one" must be saved and not
  // carried over. "two" opens at 500 - 200 = 300.
  await rerender(<List conversationKey="two" turns={[500]} />)
  expect(top()).toBe(300)
  await rerender(<List conversationKey="one" turns={[900]} />)
  expect(top()).toBe(120)
})
