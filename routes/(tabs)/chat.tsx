export { ChatScreen as default } from '@/components/assistant/chat-screen'
