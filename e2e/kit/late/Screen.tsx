/*
 * Takes its run number once, when the module is evaluated.
 */
import { countVisit } from './visits.ts'
import './Screen.css'

const run = countVisit()

export function Screen() {
  return <h1>{`Screen, run ${run}`}</h1>
}
