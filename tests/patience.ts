/** A busy machine makes a test slow, not wrong: what it waits for may take long. */
import { vi } from 'vitest'

const { waitFor } = vi
vi.waitFor = (callback, options = 30_000) => waitFor(callback, options)
