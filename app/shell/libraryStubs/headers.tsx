// Replaces the headers and the drawer list of the navigators, because the app has its own.
const Nothing = () => null;

export { Nothing as DrawerContent, Nothing as Header, Nothing as HeaderContainer };
