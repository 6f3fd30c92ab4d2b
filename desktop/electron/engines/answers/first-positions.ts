interface Branch {
  next: Map<number, Branch>
  word?: string
}

/**
 * Where each word first stands in a text, in one pass. A long answer can list thousands of names, and
 * a search for each would hold up the host.
 */
export function firstPositions(text: string, words: Iterable<string>): Map<string, number> {
  const root = buildTree(words)
  const positions = new Map<string, number>()
  for (let start = 0; start < text.length; start += 1) {
    let branch = root.next.get(text.charCodeAt(start))
    for (let end = start + 1; branch; end += 1) {
      if (branch.word && !positions.has(branch.word)) positions.set(branch.word, start)
      branch = branch.next.get(text.charCodeAt(end))
    }
  }
  return positions
}

function buildTree(words: Iterable<string>): Branch {
  const root: Branch = { next: new Map() }
  for (const word of words) {
    let branch = root
    for (let index = 0; index < word.length; index += 1) {
      const next = branch.next.get(word.charCodeAt(index)) ?? { next: new Map() }
      branch.next.set(word.charCodeAt(index), next)
      branch = next
    }
    branch.word = word
  }
  return root
}
