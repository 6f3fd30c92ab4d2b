export * from '../../../page/editing.ts'
