export { DirectorDesk } from './desk/director-desk.tsx';
