/*
 * Checks the order and the timing of releases in owners and slots, and the tracking that finds
 * owners left alive.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { listen } from './listen.ts'
import { Owner, trackOwners } from './Owner.ts'
import { Slot } from './Slot.ts'

test('releases once, the last taken first, also past a release that fails', () => {
  const reported = vi.spyOn(console, 'error').mockReturnValue()
  onTestFinished(() => reported.mockRestore())
  const released: string[] = []
  const owner = new Owner()
  owner.own(() => void released.push('first'))
  owner.own(() => {
    throw new Error('broken')
  })
  // `own` returns what it is given, so the child takes its release in the same line. Owned last,
  // the child goes first.
  owner.own(new Owner()).own(() => void released.push('child'))
  owner.dispose()
  owner.dispose()
  expect(released).toEqual(['child', 'first'])
  expect(reported).toHaveBeenCalledOnce()
})

test('what arrives after disposal is released at once', () => {
  const target = new EventTarget()
  const heard = vi.fn()
  const owner = new Owner()
  const slot = owner.own(new Slot())
  owner.dispose()
  owner.own(listen(target, 'tick', heard))
  // Disposing the owner has disposed the slot too, so here the slot itself releases the late
  // listener.
  slot.set(listen(target, 'tock', heard))
  target.dispatchEvent(new Event('tick'))
  target.dispatchEvent(new Event('tock'))
  expect(heard).not.toHaveBeenCalled()
})

test('a slot releases what it replaces, and the last with itself', () => {
  const [first, second] = [new Owner(), new Owner()]
  const slot = new Slot<Owner>()
  slot.set(first)
  slot.set(second)
  // Setting the held value again must do nothing; otherwise the slot would dispose the very owner
  // it keeps.
  slot.set(second)
  expect([first.isDisposed, second.isDisposed]).toEqual([true, false])
  slot.dispose()
  expect(second.isDisposed).toBe(true)
})

test('tracking finds the owner that nobody disposed', () => {
  // Only owners constructed from here until `stopTracking` are recorded, and disposal takes them
  // off again.
  const stopTracking = trackOwners()
  new Owner().dispose()
  const forgotten = new Owner()
  const alive = stopTracking()
  expect(alive).toHaveLength(1)
  expect(alive[0]).toBe(forgotten)
})
