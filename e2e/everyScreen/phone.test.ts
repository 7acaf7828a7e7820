/*
 * Takes both phone tours, signed out and signed in, in parallel.
 */
import { readsWell } from './readsWell.ts'

readsWell('phone')
