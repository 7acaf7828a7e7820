/*
 * Examines the title and status bars; rail.test.ts takes the rail.
 */
import { readsWell } from './readsWell.ts'

readsWell('frame', '.title-bar, .status-bar')
