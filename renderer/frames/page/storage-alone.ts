/** Runs in pages that nobody follows, but that may remember something: ahead of their own scripts. */
import { copyWithoutAsking } from './hand-over'
import { keepStorage } from './storage'
import { tellApp } from './tell'
import { showState } from './widget'

keepStorage(tellApp)
copyWithoutAsking()
showState()
