export { PlaceholderPage as KeywordGeneratePage } from '../PlaceholderPage.tsx'
