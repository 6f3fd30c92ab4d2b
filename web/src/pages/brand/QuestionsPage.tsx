export { PlaceholderPage as QuestionsPage } from '../PlaceholderPage.tsx'
