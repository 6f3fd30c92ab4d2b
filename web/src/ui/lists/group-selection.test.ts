import { expect, test } from 'vitest'
import { groupSelectionState, toggleGroupSelection } from './group-selection.ts'

test.each([
  [
    'a partly selected group is completed',
    ['x', 'b'],
    ['a', 'b', 'c'],
    undefined,
    ['x', 'b', 'a', 'c'],
  ],
  [
    'a wholly selected group is cleared and the rest keeps its order',
    ['y', 'a', 'x', 'b'],
    ['a', 'b'],
    undefined,
    ['y', 'x'],
  ],
  ['an empty group changes nothing', ['x'], [], undefined, ['x']],
  ['doubles count once', ['x', 'x'], ['a', 'a'], 2, ['x', 'a']],
  ['the limit cuts the end of the group', ['x', 'y'], ['a', 'b', 'c'], 3, ['x', 'y', 'a']],
  ['a selection over the limit stays as it is', ['x', 'y'], ['a'], 1, ['x', 'y']],
])('%s', (_behaviour, selected, group, limit, expected) => {
  expect(toggleGroupSelection(selected, group, limit)).toEqual(expected)
})

test.each([
  ['none', ['x'], ['a', 'b']],
  ['none', ['x'], []],
  ['partial', ['a'], ['a', 'b']],
  ['all', ['b', 'a', 'x'], ['a', 'b', 'a']],
] as const)('%s: %j of %j', (state, selected, group) => {
  expect(groupSelectionState(selected, group)).toBe(state)
})
