/** One app lives through all tests of a file, and answers come when the network brings them, not inside `act`. */
process.env.RNTL_SKIP_AUTO_CLEANUP = 'true';
globalThis.IS_REACT_ACT_ENVIRONMENT = false;
