/*
 * Examines the rail's share of the frame tour, apart from frame.test.ts.
 */
import { readsWell } from './readsWell.ts'

readsWell('frame', '.rail')
