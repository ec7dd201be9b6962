// For editors. The build needs no network: it takes these libraries from Debian's packages, which are of the same time.
module halvana/tunnel

go 1.19

require (
	golang.org/x/net v0.7.0
	golang.zx2c4.com/wireguard v0.0.0-20220316235147-5aff28b14c24
	gvisor.dev/gvisor v0.0.0-20221220191351-8ea7ab01ea4e
)
