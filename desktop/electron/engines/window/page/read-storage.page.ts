export default function readStorage() {
  return {
    origin: location.origin,
    localStorage: entriesOf(localStorage),
    sessionStorage: entriesOf(sessionStorage),
  }
}

function entriesOf(storage: Storage): Record<string, string> {
  const keys = Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? '')
  return Object.fromEntries(keys.filter(Boolean).map((key) => [key, storage.getItem(key) ?? '']))
}
