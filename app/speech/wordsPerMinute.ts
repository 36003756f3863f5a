import type { InjectionKey, Ref } from 'vue'

/** How fast the rows of a subtitle editor are to be spoken. */
export const wordsPerMinute: InjectionKey<Ref<number>> = Symbol('wordsPerMinute')
