/** Preloaded into a process, it plants an error that nothing catches at each SIGUSR2. */
process.on('SIGUSR2', () => {
  throw new Error('planted');
});
