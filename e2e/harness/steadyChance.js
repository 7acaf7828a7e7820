// Loaded ahead of the services of a journey that compares figures. Chance then takes the same course in every run, so the
// same questions are dealt.
import crypto, { createHash } from 'node:crypto'
import { syncBuiltinESMExports } from 'node:module'

/** @type {Map<string, number>} */
const counts = new Map()

/** Each kind has a course of its own, so that a code drawn earlier or later changes no question. */
function draw(/** @type {string} */ kind) {
  const count = (counts.get(kind) ?? 0) + 1
  counts.set(kind, count)
  return createHash('sha512').update(`${kind} ${count}`).digest()
}

Object.assign(crypto, {
  randomInt: (/** @type {number} */ limit) => draw(String(limit)).readUIntBE(0, 6) % limit,
  randomBytes: (/** @type {number} */ size) => draw(`${size} bytes`).subarray(0, size),
})
syncBuiltinESMExports()
