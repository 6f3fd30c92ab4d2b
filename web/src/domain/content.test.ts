import { expect, test } from 'vitest'
import { contentDirectionKey, matchesDirection } from './content.ts'

test('a direction is known by its key or its label', () => {
  expect(['ranking', '排名类', 'ranking ', undefined].map(contentDirectionKey)).toEqual([
    'ranking',
    'ranking',
    '',
    '',
  ])
})

test('what has no direction passes every filter', () => {
  const questions = ['selection', '选购类', '排名类', '']
  expect(questions.filter((question) => matchesDirection('selection', question))).toEqual([
    'selection',
    '选购类',
    '',
  ])
  expect(questions.filter((question) => matchesDirection('', question))).toEqual([])
})
