/** Looks again until nothing is thrown. A busy machine may take its time; only a failure waits to the end. */
import { vi } from 'vitest'

export const eventually = <T>(look: () => T | Promise<T>) => vi.waitFor(look, 60_000)
