/**
 * What a page notes for the one behind its crash, a text for each key. Whoever loads the page anew or starts the
 * application again finds none of it.
 */
export function crashNotes(name: string) {
  const begin = `${name} `
  const places = () => Object.keys(sessionStorage).filter(place => place.startsWith(begin))
  const remove = (place: string) => void delete sessionStorage[place]
  const left = Object.fromEntries(places().map(place => [place.slice(begin.length), String(sessionStorage[place])]))
  const clear = () => places().forEach(remove)
  clear()
  addEventListener('pagehide', clear)
  return {
    /** Of the page that has crashed. */
    left,
    set: (key: string, text: string) => void (sessionStorage[begin + key] = text),
    delete: (key: string) => remove(begin + key),
  }
}
