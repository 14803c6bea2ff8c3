/**
 * Configures the React Native Testing Library. The tests of a file share one running app, so nothing is unmounted
 * between them. The app renders whenever a message arrives, so React must not warn about updates outside of `act`.
 */
process.env.RNTL_SKIP_AUTO_CLEANUP = 'true';
globalThis.IS_REACT_ACT_ENVIRONMENT = false;
