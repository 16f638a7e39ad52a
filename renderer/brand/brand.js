// A deployment that has a look of its own answers this path with a file of its own.
window.BRISEL_DEPLOYMENT_BRAND = {}
