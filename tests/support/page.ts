// Set-up of every test of the page. Its modules import one another in circles: loaded in one go before anything else,
// none of them is met half made.
import 'react-native-web';
