/*
 * Examines the daily review; its start screens are left to studio.
 */
import { readsWell } from './readsWell.ts'

readsWell('review')
