export * from '../../../page/markers.ts'
