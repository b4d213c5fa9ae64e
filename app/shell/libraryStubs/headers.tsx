// Every screen draws its own head, and the drawer its own list: the navigators' own stay out of the page.
const Nothing = () => null;

export { Nothing as DrawerContent, Nothing as Header, Nothing as HeaderContainer };
